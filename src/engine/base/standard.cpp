// Holds the precompiled standard headers.
