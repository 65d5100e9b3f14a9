// No library has this function, so the loader refuses the plug-in.
int MissingFunction();

int broken = MissingFunction();
