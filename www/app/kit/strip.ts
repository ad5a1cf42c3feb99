/** Lets the mouse wheel move a strip that is wider than its place: it has no scroll bar. */
export function rollSideways(strip: HTMLElement): void {
  strip.addEventListener('wheel', (event) => {
    if (event.deltaX || event.ctrlKey) return;
    const before = strip.scrollLeft;
    strip.scrollLeft += event.deltaY * (event.deltaMode ? 40 : 1);
    // At its end, what lies around it scrolls as ever.
    if (strip.scrollLeft !== before) event.preventDefault();
  });
}
