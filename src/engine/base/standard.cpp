// Empty: the build precompiles standard.h together with this file.
