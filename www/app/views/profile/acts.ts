/*
 * Connects the buttons of a profile with what they do. `actsOf` binds the table `RUNS` to one
 * profile and wraps each entry with a haptic signal and a busy state; `count` and `more` skip this
 * wrapping. Actions that may change the profile either reload it through a callback or send an
 * event that the page follows.
 */
import type { Friendship } from '#common/types';
import { offerPremium } from '#components/offerpremium';
import { bus } from '#core/bus';
import { befriend, dropRequest, unfriend } from '#core/people/friends';
import { state } from '#core/state';
import { type Act, busy } from '#kit/actions';
import { copyText } from '#kit/clipboard';
import { confirmDlg } from '#kit/dialog';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import {
  addBotToChat,
  editBot,
  editProfile,
  openComposer,
  openFriendList,
  openPrivate,
  openProfileStyle,
  openUser,
  openViewer,
  openWebApp,
  reportSheet,
  sendGift,
  startCall,
  toggleBlock,
} from '#screens';
import { changeImage } from './images';
import { showMore } from './more';
import type { PartName, Profile } from './profile';

const copyLogin = ({ user }: Profile) => copyText(`@${user.username}`);

/** The questions before a tap that ends a friendship or a request. */
const ENDS: Partial<Record<Friendship, string>> = { friends: 'Удалить из друзей?', outgoing: 'Отменить заявку?' };

/** The page updates through the `friends:changed` event, like all screens. */
async function changeFriendship(profile: Profile): Promise<void> {
  // `friend` keeps the state at the moment of the tap, to be compared with `profile.user` after
  // the dialog.
  const { id, user } = profile;
  const { friend, name } = user;
  // Only a friendship or an outgoing request has a question. Any other state goes on to
  // `befriend`, whose result tells whether the two are friends at once or a request was sent.
  const question = friend && ENDS[friend];
  if (question) {
    // The request may have been accepted while the dialog was open: going on would end the new friendship.
    if (!(await confirmDlg(question, name, 'Да', true)) || profile.user.friend !== friend) return;
    await (friend === 'outgoing' ? dropRequest(id) : unfriend(id));
  } else {
    toast((await befriend(id)) === 'friends' ? 'Теперь вы друзья 🎉' : 'Заявка отправлена');
  }
  bus.emit('friends:changed');
}

/**
 * The order matters: one's own picture is changed, a bot of one's own is edited, and anybody
 * else's picture is opened. Without a picture, the tap does nothing.
 */
function tapPicture(profile: Profile): unknown {
  const { own, user } = profile;
  if (own) return changeImage('avatar');
  if (user.my_bot) return editBot(user, () => void profile.reload());
  return user.avatar && openViewer([{ type: 'image', url: user.avatar }]);
}

/**
 * Friends have a list of their own; any other name is taken as a part of the profile to show.
 */
function count(profile: Profile, name: string): unknown {
  haptic(6);
  if (name !== 'friends') return profile.show(name as PartName);
  return openFriendList(profile.user);
}

const report = ({ id, user }: Profile) => reportSheet('user', id, user.name);

export const publish = (profile: Profile) => openComposer(() => void profile.reload());
export const give = (profile: Profile) => sendGift(profile.user, () => void profile.reload());

const STYLE = 'Видео вместо фото, цвет профиля, стиль ника и эмодзи-статус доступны с Vantiro Premium.';

type Run = (profile: Profile, element: HTMLElement) => unknown;

/**
 * Each entry gets the profile and the tapped element. Most need only the profile, but `person`
 * reads the id from the element, since it leads to somebody else.
 */
const RUNS: Record<string, Run> = {
  edit: editProfile,
  // Premium is checked at the tap, so a subscription that has just begun counts at once.
  style: () => (state.me?.premium ? openProfileStyle() : offerPremium('Оформление профиля', STYLE)),
  post: publish,
  share: copyLogin,
  copy: copyLogin,
  gift: give,
  editbot: (profile) => editBot(profile.user, () => void profile.reload()),
  webapp: ({ id }) => openWebApp({ botId: id, source: 'profile' }),
  togroup: ({ user }) => addBotToChat(user, 'group'),
  tochannel: ({ user }) => addBotToChat(user, 'channel'),
  avatar: tapPicture,
  cover: () => changeImage('cover'),
  msg: ({ id }) => openPrivate(id),
  call: ({ user }) => startCall(user, false),
  vcall: ({ user }) => startCall(user, true),
  friend: changeFriendship,
  block: ({ user }) => toggleBlock(user, !!user.i_blocked),
  person: (_, { dataset }) => openUser(Number(dataset.id)),
  report,
};

/** The actions in the head of the profile. Parts drawn by other families handle their own. */
export const actsOf = (profile: Profile): Record<string, Act> => ({
  ...Object.fromEntries(
    Object.entries(RUNS).map(([name, run]): [string, Act] => [
      name,
      (element) => {
        // Taps within a `data-keep` element are left alone, without even the haptic signal.
        if (element.closest('[data-keep]')) return;
        haptic(8);
        // The async wrapper turns an exception thrown at once into a rejected promise, so `busy`
        // gets both kinds of failure. It also waits for the action and drops its result.
        void busy(element, async () => void (await run(profile, element)));
      },
    ]),
  ),
  count: ({ dataset }) => count(profile, dataset.value ?? ''),
  // When this user has blocked the viewer, the menu is skipped and the report opens directly.
  more: () => (profile.user.blocked_me ? report(profile) : showMore(profile)),
});
