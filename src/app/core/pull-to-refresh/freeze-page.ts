/**
 * Keeps a detached page visible in its old place, without reacting to input. Copies the page's wrapper, on
 * which its width and styles depend. Returns a function that removes it.
 */
export function freezePage(page: HTMLElement, body: HTMLElement, container: HTMLElement): () => void {
  const document = container.ownerDocument;
  const area = container.getBoundingClientRect();
  const column = body.getBoundingClientRect();

  const still = document.createElement('div');
  still.className = 'vl-pull-still';
  still.ariaHidden = 'true';
  place(still, 'fixed', area.top, area.left, area.width);
  Object.assign(still.style, {
    height: `${area.height}px`,
    overflow: 'hidden',
    contain: 'paint',
    zIndex: 'var(--vl-level-still)',
    background: 'var(--vl-ground)',
  });

  const frame = body.cloneNode(false) as HTMLElement;
  frame.removeAttribute('id');
  place(frame, 'absolute', column.top - area.top, column.left - area.left, column.width);
  Object.assign(frame.style, { margin: '0', boxSizing: 'border-box' });

  page.inert = true;
  frame.append(page);
  still.append(frame);
  document.body.append(still);
  return () => still.remove();
}

function place(element: HTMLElement, position: string, top: number, left: number, width: number): void {
  Object.assign(element.style, { position, top: `${top}px`, left: `${left}px`, width: `${width}px` });
}
