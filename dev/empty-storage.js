/** For tests in the page: one file's tests find nothing that another's have stored, whichever of them come first. */
localStorage.clear();
sessionStorage.clear();
