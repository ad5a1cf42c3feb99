import { ignore } from '#core/async';
import { onAdded } from '#kit/added';

// What draws them comes with the first one, and looks after the others then.
onAdded('[data-stk], .cemoji', () => void import('./drawing').catch(ignore));
