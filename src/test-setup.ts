import './test-clock.ts';

// jsdom knows the element, but not how it opens.
HTMLDialogElement.prototype.showModal ??= function (this: HTMLDialogElement) {
  this.open = true;
};
HTMLDialogElement.prototype.close ??= function (this: HTMLDialogElement) {
  this.open = false;
};
// Nothing scrolls in a test.
Element.prototype.scrollIntoView ??= () => undefined;
