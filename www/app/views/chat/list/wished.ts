import type { Message, Reaction } from '#common/types';
import { state } from '#core/state';
import { wished } from '#core/wishes';

/** Under these names the changes of a message go through their queues. */
export const textOf = (id: number | null): string => `text ${id}`;
export const reactionsOf = (id: number | null): string => `reactions ${id}`;

/** The reactions that the user has given. */
export const ownReactions = ({ reactions = [] }: Message): string[] =>
  reactions.filter(({ users }) => users.includes(state.me?.id ?? 0)).map(({ emoji }) => emoji);

/** The reactions of all, with these of the user. */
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

/** A message with what the user has just changed, whether the service knows it yet or not. */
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
