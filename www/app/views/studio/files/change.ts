import { api } from '#core/api';
import { resender } from '#core/net/resend';
import type { Studio } from '../studio';

type Change = { op: 'rename' | 'copy'; path: string; to: string } | { op: 'delete' | 'mkdir'; path: string };

const resend = resender();

/** Changes the project's files. `then` runs within the same turn, so that a waiting save already finds the renamed tabs. */
export const change = (studio: Studio, what: Change, then?: () => void): Promise<void> =>
  studio.inTurn(async () => {
    await resend([studio.bot.id, what], (key) => api.post(studio.of('files/op'), { ...what, key }));
    then?.();
  });
