import { api } from '#core/api';
import { after, ignore } from '#core/async';

/** So long the half of a post must be on screen to count as seen. */
const LOOK = 1000;
/** What is seen within this time is told in one request. */
const COLLECT = 1500;

/** Each counts once in a run of the application, wherever it shows. */
const counted = new Set<number>();
let untold: number[] = [];

function count(id: number): void {
  if (counted.has(id)) return;
  counted.add(id);
  untold.push(id);
  if (untold.length > 1) return;
  after(COLLECT, () => {
    const msgs = untold;
    untold = [];
    // A view more or less is nobody's worry.
    api.post('/api/feed/seen', { msgs }).catch(ignore);
  });
}

const looks = new WeakMap<Element, () => void>();

const observer = new IntersectionObserver(
  (entries) => {
    for (const { target, isIntersecting, intersectionRatio } of entries) {
      looks.get(target)?.();
      const id = Number((target as HTMLElement).dataset.seen);
      if (!isIntersecting || intersectionRatio < 0.5 || !id || counted.has(id)) continue;
      const stop = after(LOOK, () => {
        count(id);
        observer.unobserve(target);
      });
      looks.set(target, stop);
    }
  },
  { threshold: [0, 0.5] },
);

/** Counts the channel's post once it has been looked at. */
export const countView = (post: HTMLElement): void => observer.observe(post);
