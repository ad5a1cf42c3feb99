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

/** A post that is being published, as the device keeps it. `files` is the name under which its attachments are stored. */
export interface Away {
  text: string;
  key: string;
  files: string;
}

/** `accounts.ts` puts keys with `draft_` away when another account signs in. */
const AWAY = 'draft_post_away_';

/** The keys of posts that didn't fit into the device's storage: they are lost with the page, so the browser asks first. */
const unstored = new Set<string>();

/** Stores a post until it is published, also across a reload. */
export function setOff(post: Away): void {
  if (ls.keep(AWAY + post.key, post)) return;
  unstored.add(post.key);
  wouldLose(post.key, true);
}

/** Removes a stored post. Its attachments stay, for the composer. */
export function takeBack({ key }: Away): void {
  ls.del(AWAY + key);
  unstored.delete(key);
  wouldLose(key, false);
}

async function forget(post: Away): Promise<void> {
  takeBack(post);
  wouldLose(post.files, false);
  await holdBegun(post.files, [], 0);
}

/** Publishes a stored post, unless another tab has done so. `onProgress` gets the progress from 0 to 1. */
export const carry = (post: Away, find: () => Promise<Attachment[]>, onProgress: (part: number) => void = () => {}): Promise<boolean> =>
  inOneTab(`post-${post.key}`, async () => {
    if (!ls.get(AWAY + post.key) && !unstored.has(post.key)) return false;
    const { text, key } = post;
    await publish({ text: text.trim(), media: await find(), key }, onProgress);
    await forget(post);
    toast('Пост опубликован ✨');
    haptic(20);
    return true;
  });

/**
 * Asks what to do with a post that the service has refused, when the composer already holds another one. If the user
 * closes the dialog, they are asked again at the next start.
 */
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
    // Without an answer from the service, the next connection tries again.
    if (!isUnanswered(error)) await letDecide(post, error as ApiError);
  }
}

/** Publishes the posts that were interrupted by a lost connection or a reload. */
export async function resumePosts(): Promise<void> {
  for (const name of ls.keys(AWAY)) {
    const post = ls.get<Away | null>(name);
    if (post?.key) await resume(post);
  }
}
