import { ignore } from '#core/async';
import { onAdded } from '#kit/added';

// `drawing.ts` loads with the first sticker or custom emoji, and finds all later ones itself.
onAdded('[data-stk], .cemoji', () => void import('./drawing').catch(ignore));
