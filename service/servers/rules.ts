/*
 * Reads and changes a server's rules and records that a member has accepted them. The rules are
 * stored in the chat row, but acceptance is a flag in each membership, so changing the text
 * doesn't ask anyone to accept again.
 */
import { LENGTHS } from '#common/limits';
import type { ServerRules } from '#common/records/server';
import * as check from '../base/check';
import type { Service } from '../base/service';
import { chatFor } from '../chatlist/records';
import { changedWords, flipped, logOnServer } from '../chats/audit';
import { tellAccess } from '../topics/records';
import { uploadedFace } from '../uploads/files';
import { serverFor, serverOf } from './records';

/**
 * Used while a server has no stored rules, so that reading, merging and logging needn't handle a
 * missing value.
 */
const NONE: ServerRules = { enabled: false, require: false, welcome: '', text: '', image: null };

/** The names of the settings in the server's log. */
const WORDS = {
  enabled: flipped('экран приветствия'),
  require: flipped('согласие с правилами'),
  welcome: 'приветствие',
  text: 'текст правил',
  image: 'картинка',
};

/** The rules of a server. If required, newcomers see nothing until they accept them. */
export function rules(service: Service): void {
  const { db, realtime, routes } = service;

  routes.on('GET /api/servers/:id/rules', ({ me, id }) => serverFor(service, id, me, 'change_info').chat.rules ?? NONE);

  routes.on('POST /api/servers/:id/rules', ({ me, id, body: changes }) => {
    const { chat } = serverFor(service, id, me, 'change_info');
    // Lays the request over the stored rules, then checks the result as a whole. Sending just
    // `enabled: true` therefore keeps the text and the picture.
    const body = { ...(chat.rules ?? NONE), ...changes };
    const rules: ServerRules = {
      enabled: check.flag(body.enabled, 'Правила'),
      require: check.flag(body.require, 'Согласие с правилами'),
      welcome: check.text(body.welcome, 'Приветствие', LENGTHS.welcome),
      text: check.text(body.text, 'Правила', LENGTHS.rules),
      image: uploadedFace(service, body.image, /^image\//, 'Картинка'),
    };
    db.change('chats', chat, { rules });
    logOnServer(service, id, 'rules_update', me, { details: { changed: changedWords(chat.rules ?? NONE, rules, WORDS) } });
    // Switching `require` can change what newcomers see, so this follows once the new rules are
    // stored.
    tellAccess(service, id);
  });

  routes.on('POST /api/servers/:id/rules/accept', ({ me, id }) => {
    const { chat, member } = serverOf(service, id, me);
    // The flag must be cleared before the messages below, which make the member's clients show the
    // server anew. Nobody else is told, and accepting twice changes nothing more.
    db.change('members', member, { newcomer: false });
    realtime.send([me.id], 'chat', chatFor(service, chat, me.id));
    realtime.send([me.id], 'topics:changed', { chat_id: id });
  });
}
