import type { ChannelKind, Overwrites, ServerChannel } from '#common/records/server';
import { opens } from '#kit/opens';
import type { ServerBase } from '../base';
import { kindOf } from './grouping';

/** The channel or category whose rights are edited. */
export interface OverwriteTarget {
  kind: 'channel' | 'category';
  /** Of a channel; the general one is 0. */
  id?: number;
  title: string;
  chKind?: ChannelKind;
  /** What counts there now: a channel that follows its category has the category's set. */
  overwrites: Overwrites | null;
  category: string | null;
}

export function channelTarget({ data }: ServerBase, before: ServerChannel): OverwriteTarget {
  // A sheet that was open for long may hold an earlier record.
  const channel = data?.channels.find(({ id }) => id === before.id) ?? before;
  const { id, title, category } = channel;
  const overwrites = channel.overwrites ?? data?.category_overwrites[category ?? ''] ?? null;
  return { kind: 'channel', id, title, chKind: kindOf(channel), category, overwrites };
}

export const categoryTarget = ({ data }: ServerBase, name: string): OverwriteTarget => ({
  kind: 'category',
  title: name,
  category: null,
  overwrites: data?.category_overwrites[name] ?? null,
});

/** The same channel or category as its server has it by now. */
export function targetNow(server: ServerBase, target: OverwriteTarget): OverwriteTarget {
  const channel = server.data?.channels.find(({ id }) => id === target.id);
  if (target.kind === 'category') return categoryTarget(server, target.title);
  return channel ? channelTarget(server, channel) : target;
}

export const openOverwrites = opens(async () => (await import('../rights/overwrites')).openOverwrites);
