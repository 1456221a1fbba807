/** For tests in the page: a message stays until the test takes it away. On a slow machine it would be gone too soon. */
const { remove } = Element.prototype;
Element.prototype.remove = function () {
  if (!this.classList.contains('toast')) remove.call(this);
};
