/*
 * Turns the service's raw answers about bots, their figures and their broadcasts into typed
 * records. Small checks for a command, a day or a broadcast are nested in the larger ones, and
 * defaults fill in what the service left out.
 */
import type { Bot, BotBroadcast, BotDay, BotStats, MyBots } from '#common/records/bots';
import type { BotCommand } from '#common/types';
import { api } from '#core/api';
import { all, type Check, flag, list, number, object, record, text, time, word } from '#core/records';

/** Checks for the service's answers about the user's bots. */

const command = record<BotCommand>({ command: text, description: text }, ['command']);

/**
 * `avatar` is the one optional field without a default, so it can stay undefined.
 */
export const checkBot = record<Bot>(
  {
    id: number,
    name: text,
    username: text,
    token: text,
    avatar: text,
    cover: text,
    users: number,
    pending_updates: number,
    description: text,
    about: text,
    commands: list(command),
    menu: object,
    site: text,
    webhook: text,
    inline: flag,
    inline_placeholder: text,
  },
  ['id'],
  {
    name: '',
    username: '',
    token: '',
    cover: null,
    users: 0,
    pending_updates: 0,
    description: '',
    about: '',
    commands: [],
    menu: null,
    site: '',
    webhook: '',
    inline: false,
    inline_placeholder: '',
  },
);

export const checkMyBots: Check<MyBots> = (value) => {
  // If the value isn't an object, the falsy result is passed on in place of a list.
  const answer = object<MyBots>(value);
  return answer && { bots: all(checkBot)(answer.bots)!, limit: number(answer.limit) ?? 0 };
};

/**
 * The names serve twice: for the check and, through `NONE`, for the zeros of figures left out.
 */
const FIGURES = {
  total: number,
  today: number,
  reachable: number,
  blocked: number,
  dau_avg_7: number,
  dau_avg_30: number,
  wau: number,
  mau: number,
  new_30: number,
  messages_30: number,
};
const NONE = Object.fromEntries(Object.keys(FIGURES).map((name) => [name, 0])) as Record<keyof typeof FIGURES, number>;
const day = record<BotDay>({ day: text, active: number, new: number, messages: number }, ['day'], { active: 0, new: 0, messages: 0 });

/** A chart needs its days. */
const checkStats = record<BotStats>({ ...FIGURES, series: list(day) }, ['series'], NONE);

/**
 * The signal is optional because the broadcast page fetches the figures before it has a page whose
 * signal it could pass.
 */
export const fetchStats = ({ id }: Pick<Bot, 'id'>, signal?: AbortSignal): Promise<BotStats> =>
  api.get(`/api/mybots/${id}/stats`, { as: checkStats, signal });

/**
 * A broadcast without a status counts as done, so the history doesn't keep reloading for it.
 */
export const checkBroadcasts = all(
  record<BotBroadcast>({ id: number, text, status: word, sent: number, total: number, skipped: number, created_at: time }, ['id'], {
    text: '',
    status: 'done',
    sent: 0,
    total: 0,
    skipped: 0,
    created_at: 0,
  }),
);
