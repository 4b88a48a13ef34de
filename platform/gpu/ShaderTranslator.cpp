#include "platform/gpu/ShaderTranslator.h"

#include <glslang/Public/ResourceLimits.h>
#include <glslang/Public/ShaderLang.h>
#include <glslang/SPIRV/GlslangToSpv.h>
#include <spirv_cross/spirv_cross_c.h>

#include <memory>
#include <vector>

namespace {

// The first half: to the intermediate language.
std::vector<unsigned> Compile(const QByteArray& source, QString& complaint)
{
    static const bool started = glslang::InitializeProcess(); // for the life of the program
    if (!started) {
        complaint = QStringLiteral("Unknown compiler error");
        return {};
    }
    constexpr auto messages =
        EShMessages(EShMsgSpvRules | EShMsgVulkanRules | EShMsgReadHlsl | EShMsgHlslDX9Compatible);
    const char* const text = source.constData();
    const int length = int(source.size());
    glslang::TShader shader(EShLangFragment);
    shader.setStringsWithLengths(&text, &length, 1);
    shader.setEntryPoint("main");
    shader.setEnvInput(glslang::EShSourceHlsl, EShLangFragment, glslang::EShClientVulkan, 100);
    shader.setEnvClient(glslang::EShClientVulkan, glslang::EShTargetVulkan_1_0);
    shader.setEnvTarget(glslang::EShTargetSpv, glslang::EShTargetSpv_1_0);

    glslang::TProgram program;
    const bool parsed = shader.parse(GetDefaultResources(), 100, false, messages);
    if (parsed)
        program.addShader(&shader);
    if (!parsed || !program.link(messages)) {
        complaint = QString::fromUtf8(parsed ? program.getInfoLog() : shader.getInfoLog()).trimmed();
        if (complaint.isEmpty())
            complaint = QStringLiteral("Unknown compiler error");
        return {};
    }
    std::vector<unsigned> words;
    glslang::GlslangToSpv(*program.getIntermediate(EShLangFragment), words);
    return words;
}

struct ContextEnd {
    void operator()(spvc_context context) const { spvc_context_destroy(context); }
};

const std::pair<spvc_resource_type, const char*> newNames[] = {
    { SPVC_RESOURCE_TYPE_STAGE_INPUT, "coordinate" }, // with the number of the coordinates
    { SPVC_RESOURCE_TYPE_STAGE_OUTPUT, "color" },
    { SPVC_RESOURCE_TYPE_SAMPLED_IMAGE, "sampler" },
};

// The second half: to GLSL, with names that the drawing side knows.
bool Write(spvc_context context, const std::vector<unsigned>& words, std::string& source)
{
    spvc_parsed_ir parsed = nullptr;
    spvc_compiler compiler = nullptr;
    spvc_compiler_options options = nullptr;
    spvc_resources resources = nullptr;
    if (spvc_context_parse_spirv(context, words.data(), words.size(), &parsed)
        || spvc_context_create_compiler(context, SPVC_BACKEND_GLSL, parsed, SPVC_CAPTURE_MODE_TAKE_OWNERSHIP, &compiler)
        || spvc_compiler_create_compiler_options(compiler, &options)
        || spvc_compiler_options_set_uint(options, SPVC_COMPILER_OPTION_GLSL_VERSION, 330)
        || spvc_compiler_options_set_bool(options, SPVC_COMPILER_OPTION_GLSL_ES, false)
        || spvc_compiler_options_set_bool(options, SPVC_COMPILER_OPTION_GLSL_ENABLE_420PACK_EXTENSION, false)
        || spvc_compiler_install_compiler_options(compiler, options)
        || spvc_compiler_create_shader_resources(compiler, &resources))
        return false;

    const spvc_reflected_resource* list = nullptr;
    size_t count = 0;
    for (const auto& [type, name] : newNames) {
        spvc_resources_get_resource_list_for_type(resources, type, &list, &count);
        for (size_t i = 0; i < count; ++i) {
            const unsigned number = type == SPVC_RESOURCE_TYPE_STAGE_INPUT
                ? spvc_compiler_get_decoration(compiler, list[i].id, SpvDecorationLocation)
                : unsigned(i);
            spvc_compiler_set_name(compiler, list[i].id, (name + std::to_string(number)).c_str());
        }
    }
    // The block of constants becomes a plain array, in which c0 is the first.
    spvc_resources_get_resource_list_for_type(resources, SPVC_RESOURCE_TYPE_UNIFORM_BUFFER, &list, &count);
    for (size_t i = 0; i < count; ++i) {
        spvc_compiler_set_name(compiler, list[i].base_type_id, shaderConstants);
        if (spvc_compiler_flatten_buffer_block(compiler, list[i].id))
            return false;
    }
    const char* text = nullptr;
    if (spvc_compiler_compile(compiler, &text))
        return false;
    source = text;
    return true;
}

} // namespace

TranslatedShader TranslateShader(const QString& source)
{
    TranslatedShader result;
    const std::vector<unsigned> words = Compile(source.toUtf8(), result.complaint);
    if (words.empty())
        return result;
    spvc_context context = nullptr;
    spvc_context_create(&context);
    const std::unique_ptr<spvc_context_s, ContextEnd> end(context);
    if (!Write(context, words, result.source))
        result.complaint = QString::fromUtf8(spvc_context_get_last_error_string(context));
    return result;
}
