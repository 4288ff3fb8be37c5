// Takes the graphics driver out of a figure: what draws, clears or binds does nothing from here on.
#pragma once

#include <epoxy/gl.h>

template <class Result, class... Arguments>
void MakeEmpty(Result (*&function)(Arguments...)) {
    function = [](Arguments...) { return Result(); };
}

inline void MakeDriverIdle() {
    MakeEmpty(epoxy_glDrawRangeElementsBaseVertex);
    MakeEmpty(epoxy_glDrawArrays);
    MakeEmpty(epoxy_glInvalidateBufferData);
    MakeEmpty(epoxy_glNamedBufferSubData);
    MakeEmpty(epoxy_glVertexArrayVertexBuffer);
    MakeEmpty(epoxy_glVertexArrayElementBuffer);
    MakeEmpty(epoxy_glBindVertexArray);
    MakeEmpty(epoxy_glBindTextureUnit);
    MakeEmpty(epoxy_glUseProgram);
    MakeEmpty(epoxy_glSamplerParameteri);
    MakeEmpty(epoxy_glSamplerParameterf);
    MakeEmpty(epoxy_glClearBufferfi);
    MakeEmpty(epoxy_glClearBufferfv);
    MakeEmpty(epoxy_glClearNamedFramebufferfv);
    MakeEmpty(epoxy_glBlitNamedFramebuffer);
}
