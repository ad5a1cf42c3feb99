/*
 * Carries out a bot's message methods, mostly through the same routes that serve the rest of the
 * program, asked in the bot's name. `messageMethods` maps the method name to a function of the
 * call. The sending methods shape a type, text and media and meet in `send`; the editing ones meet
 * in `edit`. Whatever touches an existing message first passes `messageFrom`, which ties the
 * message to the chat in the call.
 */
import { MOST_OF } from '#common/limits';
import type { MessageType } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import { mayWrite, ownChat } from '../chats/access';
import { tellReaders } from '../chats/members';
import { may } from '../chats/rights';
import type { ChatRow } from '../chats/tables';
import { tellDoing } from '../chats/typing';
import { seenMessage } from '../messages/access';
import { messageForEach } from '../messages/records';
import { wordsIn } from '../messages/saying';
import type { MessageRow } from '../messages/tables';
import type { BotCall } from './call';
import { keyboardFrom } from './keyboards';
import { chatFrom, messageOf } from './records';
import { wordsFrom } from './texts';
import { anyNumber, numberOf, textOf } from './values';

/** Methods to send, edit and delete messages. */

interface Sending {
  type: MessageType;
  text?: string;
  media?: object;
}

/** Sends a message, with the buttons and the reply of the call. */
function send({ service, bot, params }: BotCall, { type, text, media }: Sending): unknown {
  const { chat } = chatFrom(service, bot, params.chat_id);
  const { id } = service.routes.ask(bot, `POST /api/chats/${chat.id}/messages`, {
    type,
    text,
    media,
    reply_markup: keyboardFrom(params),
    reply_to: anyNumber(params.reply_to_message_id ?? (params.reply_parameters as Body | undefined)?.message_id),
    topic_id: anyNumber(params.message_thread_id),
  }) as { id: number };
  // The route's answer is used only for its id; `messageOf` needs the whole row, so it is read
  // from the database.
  return messageOf(service, service.db.get('messages', id) as MessageRow, bot);
}

/** Sends the file in a parameter. `mime` is the type that it must have. */
const sendFile =
  (field: string, type: MessageType, mime?: RegExp) =>
  (call: BotCall): unknown => {
    const media = check.fields(call.params[field], field);
    // A file without `mime` is tested as the text `undefined`, which matches none of the patterns
    // below, so it is refused. `sendDocument` has no pattern and takes any type.
    if (mime && !mime.test(String(media.mime))) refuse(400, `${field}: такой файл не подходит. Отправьте его как документ`);
    const { title, performer } = call.params;
    return send(call, { type, text: wordsFrom(call.params, 'caption'), media: { ...media, title, performer } });
  };

/** The message in a call. It must belong to the chat in the call. */
function messageFrom({ service, bot, params }: BotCall): { message: MessageRow; chat: ChatRow } {
  const { chat } = chatFrom(service, bot, params.chat_id);
  const { message } = seenMessage(service, check.id(numberOf(params.message_id), 'message_id'), bot);
  // The message is looked up by its id alone, so without this comparison a call naming one chat
  // could act on a message of another.
  return message.chat_id === chat.id ? { message, chat } : refuse(404, 'В этом чате такого сообщения нет');
}

/** Edits the text of a message, its buttons, or both. */
function edit(call: BotCall, text?: string): unknown {
  const { service, bot, params } = call;
  const { db } = service;
  const { message, chat } = messageFrom(call);
  const member = ownChat(service, chat.id, bot).member;
  // True only in a channel where the bot has the right to edit posts. It lets the bot change posts
  // of others, and also skips the `mayWrite` check.
  const edits = chat.type === 'channel' && may(service, chat, member, 'edit_messages');
  if (message.sender_id !== bot.id && !edits) refuse(403, 'Изменить можно только своё сообщение');
  if (!edits) mayWrite(service, chat, member, message.topic_id);
  // Undefined when the call doesn't mention buttons; the stored ones then stay as they are.
  const keys = keyboardFrom(params);
  // With `_bot`, presses on buttons below somebody else's post go to this bot.
  const reply_markup = keys && message.sender_id !== bot.id ? { ...keys, _bot: bot.id } : keys;
  if (reply_markup) service.events.tell('saying', { chat, member, topic_id: message.topic_id, ...wordsIn({ reply_markup }), isNew: false });
  const changed = reply_markup ? db.change('messages', message, { reply_markup }) : message;
  // New buttons are already saved here. A changed text goes through the route, while readers are
  // told directly only if the buttons alone changed. With the same text and no buttons, nothing
  // happens and the message is returned as it is.
  if (text !== undefined && text !== message.text) service.routes.ask(bot, `PATCH /api/messages/${message.id}`, { text });
  else if (reply_markup) tellReaders(service, message, 'message_edit', messageForEach(service, changed));
  return messageOf(service, db.get('messages', message.id) as MessageRow, bot);
}

function sendPoll(call: BotCall): unknown {
  const { question, options, type, is_anonymous, allows_multiple_answers, correct_option_id, explanation } = call.params;
  // Options may be plain texts or objects: `['A', { text: 'B' }]` becomes `['A', 'B']`.
  const texts = check
    .list(options, 'Варианты', MOST_OF.answers)
    .map((option) => (option && typeof option === 'object' ? (option as Body).text : option));
  const quiz = type === 'quiz';
  // The two switches have opposite defaults: a poll is anonymous unless the call says false, and
  // allows one answer unless the call says true.
  return send(call, {
    type: 'poll',
    media: {
      question,
      options: texts,
      quiz,
      explanation,
      anonymous: is_anonymous !== false,
      multiple: allows_multiple_answers === true,
      correct: anyNumber(correct_option_id),
    },
  });
}

export const messageMethods: Record<string, (call: BotCall) => unknown> = {
  sendMessage: (call) => send(call, { type: 'text', text: wordsFrom(call.params) }),
  sendPhoto: sendFile('photo', 'image', /^image\//),
  sendAnimation: sendFile('animation', 'gif', /^(?:image|video)\//),
  sendVideo: sendFile('video', 'video', /^video\//),
  sendAudio: sendFile('audio', 'audio', /^audio\//),
  sendVoice: sendFile('voice', 'voice', /^audio\//),
  sendDocument: sendFile('document', 'file'),
  sendPoll,
  // Stored as `lat` and `lng`; `mediaOf` turns them back into the long names for bots.
  sendLocation: (call) =>
    send(call, { type: 'location', media: { lat: numberOf(call.params.latitude), lng: numberOf(call.params.longitude) } }),
  editMessageText: (call) => edit(call, wordsFrom(call.params)),
  editMessageCaption: (call) => edit(call, wordsFrom(call.params, 'caption')),
  // Here a call without markup clears the buttons, while `edit` alone would leave them. The empty
  // inline list makes the difference. `edit` reads the result with `keyboardFrom` again, so that
  // function must accept its own output.
  editMessageReplyMarkup: (call) =>
    edit({ ...call, params: { ...call.params, reply_markup: keyboardFrom(call.params) ?? { inline_keyboard: [] } } }),
  deleteMessage: (call) => {
    const { message } = messageFrom(call);
    const { denied } = call.service.routes.ask(call.bot, 'POST /api/messages/delete', { ids: [message.id], for_all: true }) as {
      denied?: number;
    };
    // The route reports a denied deletion in its answer, so it has to be turned into an error
    // here, or the bot would be told of success.
    if (denied) refuse(403, 'Чужие сообщения удаляют администраторы с этим правом');
  },
  sendChatAction: ({ service, bot, params }) => {
    const { chat } = chatFrom(service, bot, params.chat_id);
    // `slice(1)` drops the whole match and `find` skips the group that didn't match. So
    // `upload_photo` gives `upload`, `record_video_note` gives `video`, and anything else, such as
    // `typing`, gives `text`.
    const kind = /^record_(voice|video)|^(upload)/.exec(textOf(params.action))?.slice(1).find(Boolean) ?? 'text';
    tellDoing(service, bot, { chat_id: chat.id, topic_id: anyNumber(params.message_thread_id), kind });
  },
  pinChatMessage: (call) => {
    const { message, chat } = messageFrom(call);
    call.service.routes.ask(call.bot, `POST /api/chats/${chat.id}/pin`, { message_id: message.id });
  },
  unpinChatMessage: ({ service, bot, params }) => {
    const { chat } = chatFrom(service, bot, params.chat_id);
    // A null id takes the pin away, so this method needs no message in the call.
    service.routes.ask(bot, `POST /api/chats/${chat.id}/pin`, { message_id: null });
  },
};
