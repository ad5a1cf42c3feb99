import type { Message, Reaction } from '#common/types';
import { state } from '#core/state';
import { wished } from '#core/wishes';

/** The names of a message's queues in `#core/wishes`. */
export const textOf = (id: number | null): string => `text ${id}`;
export const reactionsOf = (id: number | null): string => `reactions ${id}`;

export const ownReactions = ({ reactions = [] }: Message): string[] =>
  reactions.filter(({ users }) => users.includes(state.me?.id ?? 0)).map(({ emoji }) => emoji);

/** All reactions, with the user's replaced by `own`. */
function withOwn(reactions: Reaction[] = [], own: string[]): Reaction[] {
  const me = state.me?.id ?? 0;
  const added = own.filter((emoji) => !reactions.some((one) => one.emoji === emoji)).map((emoji) => ({ emoji, users: [] }));
  return [...reactions, ...added]
    .map(({ emoji, users }) => {
      const given = own.includes(emoji);
      if (users.includes(me) === given) return { emoji, users };
      return { emoji, users: given ? [...users, me] : users.filter((id) => id !== me) };
    })
    .filter(({ users }) => users.length);
}

/** A message with the user's changes, also those that the service hasn't confirmed. */
export function asWished(message: Message): Message {
  const { id, text, reactions } = message;
  const words = wished(textOf(id), text);
  const own = wished<string[] | null>(reactionsOf(id), null);
  if (words === text && !own) return message;
  return {
    ...message,
    ...(words !== text && { text: words, edited_at: message.edited_at ?? Date.now() }),
    ...(own && { reactions: withOwn(reactions, own) }),
  };
}
