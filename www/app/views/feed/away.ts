import { type ApiError, isUnanswered } from '#core/api';
import { inOneTab } from '#core/device/onetab';
import { ls } from '#core/ls';
import { heldBegun, holdBegun } from '#core/messages/heldfiles';
import { modal } from '#kit/dialog';
import { wouldLose } from '#kit/loss';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import type { Attachment } from './attachments';
import { publish } from './publish';

/** A post on its way, as the device keeps it: with its own words and key, and the name under which its files lie. */
export interface Away {
  text: string;
  key: string;
  files: string;
}

/** Begins like drafts: what lies there goes with its account as they do. */
const AWAY = 'draft_post_away_';

/** The keys of those for which the device has no room. They are on their way as long as this page. */
const here = new Set<string>();

/** A post sets out. From now on it is published once, whatever becomes of the page. */
export function setOff(post: Away): void {
  if (ls.keep(AWAY + post.key, post)) return;
  here.add(post.key);
  wouldLose(post.key, true);
}

/** Takes a post off the way. Its files stay for whoever goes on with it. */
export function takeBack({ key }: Away): void {
  ls.del(AWAY + key);
  here.delete(key);
  wouldLose(key, false);
}

async function forget(post: Away): Promise<void> {
  takeBack(post);
  wouldLose(post.files, false);
  await holdBegun(post.files, [], 0);
}

/** Publishes it, unless another tab or an earlier try has done so. `tell` hears how far that is, from 0 to 1. */
export const carry = (post: Away, find: () => Promise<Attachment[]>, tell: (part: number) => void = () => {}): Promise<boolean> =>
  inOneTab(`post-${post.key}`, async () => {
    if (!ls.get(AWAY + post.key) && !here.has(post.key)) return false;
    const { text, key } = post;
    await publish({ text: text.trim(), media: await find(), key }, tell);
    await forget(post);
    toast('Пост опубликован ✨');
    haptic(20);
    return true;
  });

/** A post wasn't taken, and something else is being written in its place: its writer decides. Waved aside, it is asked about at the next start. */
export async function letDecide(post: Away, { message }: ApiError): Promise<void> {
  const again = await modal<boolean>({
    title: 'Пост не опубликован',
    text: `${message}\n\n${post.text.slice(0, 200)}`,
    unasked: true,
    buttons: [
      { label: 'Удалить', value: false, cls: 'danger' },
      { label: 'Повторить', value: true, cls: 'primary' },
    ],
  });
  if (again) return resume(post);
  if (again === null) return;
  await forget(post);
}

async function resume(post: Away): Promise<void> {
  try {
    await carry(post, () => heldBegun<Attachment>(post.files));
  } catch (error) {
    // Without an answer it goes on with the next connection.
    if (!isUnanswered(error)) await letDecide(post, error as ApiError);
  }
}

/** Goes on with the posts that have met no connection, or the end of their page. */
export async function resumePosts(): Promise<void> {
  for (const name of ls.keys(AWAY)) {
    const post = ls.get<Away | null>(name);
    if (post?.key) await resume(post);
  }
}
