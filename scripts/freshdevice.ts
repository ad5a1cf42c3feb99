// Each file of tests begins on a device that has stored nothing: the files before it may have left settings behind.
localStorage.clear();
