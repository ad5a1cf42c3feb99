import { inApp } from '#core/platform';

// In the Android app, the native side calls `quorvexBack`.
const byWatcher = /Android/.test(navigator.userAgent) && !inApp && 'CloseWatcher' in window;
const byHistory = !inApp && !byWatcher;

/** The back steps of open gates. While there are any, every back gesture goes to the last one. */
export const gateSteps: (() => void)[] = [];

/** Runs `step` for the browser's back button or the phone's gesture while a layer is open. Otherwise the gesture would leave the page. */
export function onBackGesture(step: () => void, signal: AbortSignal): void {
  if (signal.aborted) return;
  if (byWatcher) watch(step, signal);
  if (byHistory) addEntry(step, signal);
}

let stepping = false;

function watch(step: () => void, signal: AbortSignal): void {
  new CloseWatcher({ signal }).onclose = () => {
    // Chrome closes all layers that were opened without a touch in between at once, topmost first. Only the first counts.
    if (!stepping) {
      stepping = true;
      setTimeout(() => {
        stepping = false;
      });
      (gateSteps.at(-1) ?? step)();
    }
    // A `CloseWatcher` reports one gesture, and the layer may still be open.
    if (!signal.aborted) watch(step, signal);
  };
}

/*
 * Without `CloseWatcher`, every open layer has an entry in the browser's history, and going back closes the top layer. If a layer closes
 * in another way, its entry stays for the next layer: `history.back()` is slow, and the next layer may open meanwhile. Without any layer,
 * going back skips all entries that are left.
 */

const layers: (() => void)[] = [];

/** How many entries lie between the loaded page and the present one. They survive a reload. */
const depthOf = (state: unknown): number => Number((state as { layers?: number } | null)?.layers) || 0;
let depth = depthOf(history.state);
const markEntry = (): void => history.replaceState({ layers: depth }, '');

function fillHistory(): void {
  while (depth < layers.length) history.pushState({ layers: ++depth }, '');
}

function addEntry(step: () => void, signal: AbortSignal): void {
  layers.push(step);
  signal.addEventListener('abort', () => layers.splice(layers.lastIndexOf(step), 1));
  fillHistory();
}

/** Set while the page itself goes back. */
let returning = false;

/**
 * Call this for a layer with a frame. Pages visited in the frame have history entries of their own, which outlive it, and going back to
 * one would do nothing. So when the layer closes, the page leaves its entry and these at once.
 */
export function forgetVisited(signal: AbortSignal): void {
  if (!byHistory || !('navigation' in window)) return;
  signal.addEventListener('abort', () => {
    // Only the browser knows how many entries the frame has added, but the page's own entry is known by its key.
    const entry = navigation.entries()[(navigation.currentEntry?.index ?? 0) - Math.max(depth - layers.length, 0)];
    if (!entry || entry === navigation.currentEntry) return;
    returning = true;
    navigation.traverseTo(entry.key).finished?.catch(() => {
      returning = false;
    });
  });
}

/** The browser has already animated the gesture. */
function withoutMovement(run: () => void): void {
  const { classList } = document.documentElement;
  const still = classList.contains('no-anim');
  classList.add('no-anim');
  run();
  if (!still) setTimeout(() => classList.remove('no-anim'), 100);
}

if (byHistory) {
  markEntry();
  addEventListener('popstate', (event) => {
    const before = depth;
    // The user has opened another address of this page. Its entry serves the next layer.
    if (!event.state && location.hash) {
      depth++;
      return markEntry();
    }
    depth = depthOf(event.state);
    // The page itself went back. Layers opened meanwhile stay.
    if (returning) {
      returning = false;
      return fillHistory();
    }
    if (depth >= before) return;
    const top = gateSteps.at(-1) ?? layers.at(-1);
    if (!top) return history.go(-depth - 1);
    if (event.hasUAVisualTransition) withoutMovement(top);
    else top();
    // The layer may still be open.
    fillHistory();
  });
}
