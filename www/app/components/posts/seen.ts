import { api } from '#core/api';
import { after, ignore } from '#core/async';

/** How long half of a post must be on screen to count as seen, in ms. */
const LOOK = 1000;
/** Views within this time (ms) go out in one request. */
const COLLECT = 1500;

/** Each post counts once per visit. */
const counted = new Set<number>();
let unsent: number[] = [];

function count(id: number): void {
  if (counted.has(id)) return;
  counted.add(id);
  unsent.push(id);
  if (unsent.length > 1) return;
  after(COLLECT, () => {
    const msgs = unsent;
    unsent = [];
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

/** Counts a view when the post has been on screen for long enough. */
export const countView = (post: HTMLElement): void => observer.observe(post);
