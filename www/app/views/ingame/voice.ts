import type { CallParticipant } from '#common/types';
import { mediaUrl } from '#core/address';
import { debounce } from '#core/async';
import { bus } from '#core/bus';
import { running } from '#core/calls';
import { native } from '#core/platform';
import { isMe, state } from '#core/state';

/** Changes within so many ms are sent together. */
const TOGETHER = 60;
/** The state is sent again every so many ms: the overlay may have opened only now. */
const AGAIN = 4000;

const entry = ({ id, name, avatar, color, speaking, muted, deaf, screen }: CallParticipant) => ({
  id,
  name: name || '…',
  avatar_url: mediaUrl(avatar) || null,
  color: color ?? 0,
  speaking: !!speaking,
  muted: !!muted,
  deaf: !!deaf,
  screen: !!screen,
});

/** Sends the people in the user's call and who speaks to the overlay. */
export function feedVoice(): void {
  /** The call in the overlay, and the other people in it. */
  let shown: { chatId: number; others: CallParticipant[] } | null = null;
  /** The state of the user's present call, if there is one. */
  const follow = () => {
    const chatId = running.group?.chatId;
    if (chatId !== undefined && shown?.chatId !== chatId) shown = { chatId, others: [] };
    return shown;
  };

  const send = debounce(TOGETHER, () => {
    const call = running.group;
    const { others } = follow() ?? {};
    if (!others) return;
    if (!call) shown = null;
    const me = state.me!;
    const voice = call && {
      title: call.title,
      users: [{ ...me, name: 'Вы', speaking: call.selfSpeaking, muted: call.muted, deaf: call.deaf, screen: call.sharing }, ...others].map(
        entry,
      ),
      muted: call.muted,
      deaf: call.deaf,
    };
    native('overlay', JSON.stringify({ voice }));
  });

  bus.on('ws:gcall:state', ({ chat_id, state: call }) => {
    const known = follow();
    if (known?.chatId === chat_id) known.others = (call?.participants ?? []).filter((user) => !isMe(user)).map((user) => ({ ...user }));
    send();
  });
  bus.on('ws:gcall:speak', ({ chat_id, user_id, on }) => {
    const known = follow();
    const user = known?.chatId === chat_id && known.others.find(({ id }) => id === user_id);
    if (!user) return;
    user.speaking = on;
    send();
  });
  bus.on('gcall:changed', send);
  bus.on('gcall:selfspeak', send);
  setInterval(send, AGAIN);
  // Sends the end of the call before the page closes: the next page doesn't know about the call.
  bus.on('page:end', send.now);
  addEventListener('pagehide', send.now);
}
