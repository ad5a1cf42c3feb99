const MAX_HEIGHT = 168;

/** Lets a text area grow with its content. Call the returned function after setting `value`. */
export function autoGrow(area: HTMLTextAreaElement): () => void {
  const mark = () => area.classList.toggle('scrolled', area.scrollTop > 2);
  const refit = () => {
    const parent = area.parentElement;
    // Without this, the area's parent would shrink for a moment, and a list beside it would scroll.
    if (parent) parent.style.minHeight = `${parent.offsetHeight}px`;
    area.style.height = '0';
    const borders = area.offsetHeight - area.clientHeight;
    const needed = area.scrollHeight && area.scrollHeight + borders;
    const height = Math.min(needed, MAX_HEIGHT);
    area.style.height = needed ? `${height}px` : '';
    area.style.overflowY = needed > MAX_HEIGHT ? 'auto' : 'hidden';
    parent?.style.removeProperty('min-height');
    parent?.classList.toggle('multi', height > 48);
    mark();
  };
  area.addEventListener('input', refit);
  area.addEventListener('scroll', mark, { passive: true });
  refit();
  return refit;
}
