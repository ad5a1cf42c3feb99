/** Lets the mouse wheel scroll a strip sideways, since it has no scroll bar. */
export function rollSideways(strip: HTMLElement): void {
  strip.addEventListener('wheel', (event) => {
    if (event.deltaX || event.ctrlKey) return;
    const before = strip.scrollLeft;
    strip.scrollLeft += event.deltaY * (event.deltaMode ? 40 : 1);
    // At its end, the page scrolls as usual.
    if (strip.scrollLeft !== before) event.preventDefault();
  });
}
