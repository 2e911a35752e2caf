#version 300 es
precision highp float;
precision highp int;
precision highp sampler2D;
precision highp sampler3D;

// The place in the texture window, and in the pixels that the quad's matrix starts from.
in vec2 uv;
in vec2 dist;

layout(location = 0) out vec4 color;
