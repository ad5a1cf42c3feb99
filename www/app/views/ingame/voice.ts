import type { CallParticipant } from '#common/types';
import { mediaUrl } from '#core/address';
import { debounce } from '#core/async';
import { bus } from '#core/bus';
import { running } from '#core/calls';
import { native } from '#core/platform';
import { isMe, state } from '#core/state';

/** Changes that come so close together are told as one, in ms. */
const TOGETHER = 60;
/** How often it is told anew, as the overlay may have opened only now, in ms. */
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

/** Tells the overlay who is in the user's call, and who talks. */
export function feedVoice(): void {
  /** The call that the overlay shows, and who else is there. */
  let shown: { chatId: number; others: CallParticipant[] } | null = null;
  /** What is known of the user's call. */
  const follow = () => {
    const chatId = running.group?.chatId;
    if (chatId !== undefined && shown?.chatId !== chatId) shown = { chatId, others: [] };
    return shown;
  };

  const tell = debounce(TOGETHER, () => {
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
    tell();
  });
  bus.on('ws:gcall:speak', ({ chat_id, user_id, on }) => {
    const known = follow();
    const user = known?.chatId === chat_id && known.others.find(({ id }) => id === user_id);
    if (!user) return;
    user.speaking = on;
    tell();
  });
  bus.on('gcall:changed', tell);
  bus.on('gcall:selfspeak', tell);
  setInterval(tell, AGAIN);
  // The overlay is told of the end before the page goes: the next one knows nothing of this call.
  bus.on('page:end', tell.now);
  addEventListener('pagehide', tell.now);
}
