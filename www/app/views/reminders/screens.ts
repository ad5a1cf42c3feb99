/*
 * Loads the reminder code only when it is asked for.
 */
import { opens } from '#kit/opens';

export const remindAbout = opens(async () => (await import('./remind')).remindAbout);
