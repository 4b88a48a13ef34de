// What every filter and pin is: shared, and open to the question "who plays this role for you?".
#pragma once

#include <memory>
#include <typeinfo>

class Object {
public:
    Object() = default;
    Object(const Object&) = delete;
    Object& operator=(const Object&) = delete;
    virtual ~Object() = default;

    // Keeps this object alive. A pin keeps its whole filter alive.
    virtual std::shared_ptr<Object> Shared() = 0;

    // Who answers for a role: this object, another one, or nobody. An object that offers a role
    // only at times, or lets a neighbour answer, overrides this.
    virtual std::shared_ptr<Object> AnsweringFor(const std::type_info& role)
    {
        (void)role;
        return Shared();
    }
};

// Query<IMediaSeeking>(filter) is the role, or null. It keeps the answering object alive.
template <class Role> std::shared_ptr<Role> Query(Object* object)
{
    return object ? std::dynamic_pointer_cast<Role>(object->AnsweringFor(typeid(Role))) : nullptr;
}

template <class Role, class Asked> std::shared_ptr<Role> Query(const std::shared_ptr<Asked>& object)
{
    return Query<Role>(static_cast<Object*>(object.get()));
}
