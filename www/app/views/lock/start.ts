/*
 * Loads the code module only when a chat lock event arrives, and passes on its `enabled`.
 */
import { bus } from '#core/bus';

bus.on('ws:chatlock', ({ enabled }) => void import('./code').then(({ codeChanged }) => codeChanged(enabled)));
