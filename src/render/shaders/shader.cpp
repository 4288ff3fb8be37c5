#include "render/shaders/shader.h"

#include "scene/scene.h"

void VertexShader::SetCallback(uint32_t kinds,
                               std::function<void(VertexShader&, View*, MeshPart*)> newCallback) {
    constants = kinds;
    if (kinds & userDefinedConstants) callback = std::move(newCallback);
}

void PixelShader::SetCallback(uint32_t kinds, std::function<void(PixelShader&)> newCallback) {
    constants = kinds;
    if (kinds & userDefinedConstants) callback = std::move(newCallback);
}

int Shader::GetPassRange(const Scene* scene) const {
    return scene && scene->omniLightCount > 0 ? std::max(int(passes.size()) - 1, 0) : 0;
}

int ShaderDefineList::Find(std::string_view name) const {
    for (size_t i = 0; i < defines.size(); ++i)
        if (defines[i].first == name) return int(i);
    return -1;
}
void ShaderDefineList::Add(std::string_view name, std::string_view value) {
    if (!name.empty()) defines.emplace_back(name, value);
}
void ShaderDefineList::Replace(std::string_view name, std::string_view value) {
    if (const int i = Find(name); i >= 0) defines[size_t(i)].second = value;
}
void ShaderDefineList::Remove(std::string_view name) {
    if (const int i = Find(name); i >= 0) defines.erase(defines.begin() + i);
}
void ShaderDefineList::Set(std::string_view name, std::string_view value) {
    if (Find(name) < 0)
        Add(name, value);
    else
        Replace(name, value);
}
