import { inApp } from '#core/platform';

// In the application itself the native side asks `handleBack`.
const byWatcher = /Android/.test(navigator.userAgent) && !inApp && 'CloseWatcher' in window;
const byHistory = !inApp && !byWatcher;

/** What stands over the whole application answers every step back while it is there, whatever opens beneath it. */
export const gateSteps: (() => void)[] = [];

/**
 * Runs a step back when the browser's back button, or the phone's gesture, comes while the layer is open: it would leave the page otherwise.
 */
export function onBackGesture(step: () => void, signal: AbortSignal): void {
  if (signal.aborted) return;
  if (byWatcher) watch(step, signal);
  if (byHistory) addEntry(step, signal);
}

let stepping = false;

function watch(step: () => void, signal: AbortSignal): void {
  new CloseWatcher({ signal }).onclose = () => {
    // The browser asks layers that opened without a touch in between all at once, topmost first.
    if (!stepping) {
      stepping = true;
      setTimeout(() => {
        stepping = false;
      });
      (gateSteps.at(-1) ?? step)();
    }
    // A watcher tells of one gesture only, and the layer may have stayed.
    if (!signal.aborted) watch(step, signal);
  };
}

/*
 * Where there are no watchers, every open layer has an entry in the browser's history, and going back from one closes the
 * layer on top. A layer that closes in another way leaves its entry to the next one that opens: taking it back would take
 * time, in which the next one may have opened. With no layer left, going back passes all those entries at once.
 */

const layers: (() => void)[] = [];

/** How many entries lie between the page as it was loaded and the present one. They outlast a reload. */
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

/** Whether the page is on its way back by itself. */
let returning = false;

/**
 * To be called for a layer with a frame in it. Pages that were visited there have entries of their own, which outlive the frame:
 * going back to one would do nothing. So when the layer closes, its own entry is left at once, and these with it.
 */
export function forgetVisited(signal: AbortSignal): void {
  if (!byHistory || !('navigation' in window)) return;
  signal.addEventListener('abort', () => {
    // Only the browser knows how many there are, and the page's own entries can be named.
    const entry = navigation.entries()[(navigation.currentEntry?.index ?? 0) - Math.max(depth - layers.length, 0)];
    if (!entry || entry === navigation.currentEntry) return;
    returning = true;
    navigation.traverseTo(entry.key).finished?.catch(() => {
      returning = false;
    });
  });
}

/** The browser has moved the page aside already: moving it once more would show it twice. */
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
    // Somebody has opened another address of this page, which is no step back. The next layer takes the entry over.
    if (!event.state && location.hash) {
      depth++;
      return markEntry();
    }
    depth = depthOf(event.state);
    // These steps were the application's own. Layers that have opened meanwhile stay.
    if (returning) {
      returning = false;
      return fillHistory();
    }
    if (depth >= before) return;
    const top = gateSteps.at(-1) ?? layers.at(-1);
    if (!top) return history.go(-depth - 1);
    if (event.hasUAVisualTransition) withoutMovement(top);
    else top();
    // The layer may have stayed.
    fillHistory();
  });
}
