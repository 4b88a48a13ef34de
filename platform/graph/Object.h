// platform/graph/Object.h
// What every filter and pin is: shared, and open to the question "who plays this role for you?".
#pragma once

#include <memory>
#include <typeinfo>

class Object : public std::enable_shared_from_this<Object> {
public:
    virtual ~Object() = default;

    // Who answers for a role: this object, another one, or nobody. An object that offers a role
    // only at times, or lets a part of itself answer, overrides this.
    virtual std::shared_ptr<Object> AnsweringFor(const std::type_info& role)
    {
        (void)role;
        return shared_from_this();
    }
};

// Query<IMediaSeeking>(filter) is the role, or null. It keeps the answering object alive.
template <class Role> std::shared_ptr<Role> Query(const std::shared_ptr<Object>& object)
{
    return object ? std::dynamic_pointer_cast<Role>(object->AnsweringFor(typeid(Role))) : nullptr;
}
