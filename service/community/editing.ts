/*
 * Changes the profile of a group or channel. The body of a request is first turned into a set of
 * checked changes, which is then stored, logged and announced to the chat. A handler also adds the
 * banner and the moving avatar to the records that clients get.
 */
import { kindName } from '#common/chats/kindname';
import { quoted } from '#common/format';
import { LENGTHS } from '#common/limits';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import type { Service } from '../base/service';
import { changeReaders } from '../chatlist/readers';
import { chatFor } from '../chatlist/records';
import { ownChat } from '../chats/access';
import { changedWords, logOnServer } from '../chats/audit';
import { tellChat } from '../chats/members';
import { need } from '../chats/rights';
import type { ChatRow } from '../chats/tables';
import { note, verb } from '../messages/posting';
import { bare, freeName } from '../people/names';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';
import { uploadedFace } from '../uploads/files';

/** From this level on, a chat can have a video as its avatar without a subscription. */
const MOVING_LEVEL = 3;

type PublicFace = Pick<ChatRow, 'title' | 'description' | 'username' | 'is_public' | 'avatar' | 'avatar_video' | 'banner' | 'verified'>;

/** The fields of a chat's profile that a request changes. */
function faceFrom(service: Service, chat: ChatRow, me: UserRow, body: Body): Partial<PublicFace> {
  // Fields missing from the body stay out, so they aren't touched, while a field sent as null
  // clears its value where that is allowed.
  const changes: Partial<PublicFace> = {};
  if ('title' in body) changes.title = check.text(body.title, 'Название', LENGTHS.title, 1);
  // The badge was given for the old name.
  if (chat.verified && changes.title !== undefined && changes.title !== chat.title) changes.verified = false;
  if ('description' in body) changes.description = check.text(body.description, 'Описание', LENGTHS.about);
  // A private chat has no public link.
  if (body.is_public === false) body = { ...body, username: null };
  // Being public follows from the username. Sending is_public as true without a username changes
  // nothing, and false has been turned into an empty username above.
  if ('username' in body) {
    // Case is ignored: with Sea_Light stored, sea_light counts as the same. The name then stays as
    // stored, and freeName isn't asked about a name that this chat itself holds.
    const same = typeof body.username === 'string' && bare(body.username).toLowerCase() === chat.username?.toLowerCase();
    if (!same) changes.username = body.username ? freeName(service.db, body.username, 'Публичная ссылка') : null;
    // A chat without a public link can't be found by search.
    changes.is_public = !!body.username;
  }
  if ('avatar' in body) changes.avatar = uploadedFace(service, body.avatar, /^image\//, 'Аватарка');
  if ('banner' in body) changes.banner = uploadedFace(service, body.banner, /^(?:image|video)\//, 'Обложка');
  if ('avatar_video' in body) {
    changes.avatar_video = uploadedFace(service, body.avatar_video, /^video\//, 'Анимированная аватарка');
    // A missing level counts as 0. The refusal below needs a new video as well, so anybody who may
    // edit the chat can remove one.
    const may = faceOf(service, me).premium || (chatFor(service, chat, me.id).level ?? 0) >= MOVING_LEVEL;
    if (changes.avatar_video && !may) refuse(403, 'Анимированная аватарка доступна с Premium или с 3 уровня чата');
  }
  return changes;
}

/** The names of the fields in a server's log. */
const WORDS = {
  title: 'название',
  description: 'описание',
  username: 'ссылка',
  avatar: 'фото',
  avatar_video: 'анимированное фото',
  banner: 'обложка',
};

export function editing(service: Service): void {
  const { events, routes } = service;

  // Rows without these values give null, so the record has both fields in any case.
  events.on(
    'chat record',
    ({ record, chat: { banner = null, avatar_video = null } }) => void Object.assign(record, { banner, avatar_video }),
  );

  routes.on('PATCH /api/chats/:id', ({ me, id, body }) => {
    const { chat, member } = ownChat(service, id, me);
    if (chat.pair) refuse(403, 'Изменить можно только группу или канал');
    need(service, chat, member, 'change_info', 'Изменить чат могут только его администраторы');
    // Checked as a whole first: one bad field refuses the request before any change is stored.
    const changes = faceFrom(service, chat, me, body);
    const changed = changeReaders(service, chat, changes);
    // The old row is still needed here and for the note below, since both compare it with the new
    // values.
    logOnServer(service, id, 'server_update', me, { details: { changed: changedWords(chat, changes, WORDS) } });
    tellChat(service, id, 'chat', { id, ...changes });
    // Saving the same title again writes no note, and channels get none at all.
    if (chat.type === 'group' && changed.title !== chat.title)
      note(service, id, `${me.name} ${verb(me, 'назвал')} ${kindName(chat).whom} ${quoted(changed.title)}`);
    return chatFor(service, changed, me.id);
  });
}
