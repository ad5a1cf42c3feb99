/*
 * Checks on a running service that `learnRights` carries the old right's value over to the new one
 * in a chat's permissions, a channel's exceptions and an administrator's rights, and that a second
 * run changes nothing.
 */
import { expect, test } from 'vitest';
import type { Overwrites, ServerChannel } from '#common/records/server';
import type { Chat } from '#common/types';
import { groupOf, newcomer, service, useService } from '../testing';
import { learnRights } from './newrights';
import { may } from './rights';
import type { ChatRow, MemberRow } from './tables';

useService();

test('a right that was a part of another goes to whoever had that one, once', async () => {
  const { db } = service;
  const [owner, keeper, member] = [await newcomer(), await newcomer(), await newcomer()];
  const { id } = await groupOf(owner, keeper, member);
  await owner.post(`/api/chats/${id}/server`, { enabled: true });
  const overwrites: Overwrites = { everyone: { allow: ['use_stickers'], deny: [] }, roles: {}, users: {} };
  const open = await owner.post<ServerChannel>(`/api/servers/${id}/channels`, { title: 'можно' });
  await owner.ask('PATCH', `/api/servers/${id}/channels/${open.id}`, { overwrites });
  // A data folder from before these rights existed has no entry for them.
  db.run`UPDATE chats SET perms = ${{ use_stickers: 0 }} WHERE id = ${id}`;
  // Written straight to the table, so that the rights hold `change_info` and no entry for
  // `manage_nicks`.
  db.run`UPDATE members SET role = 'admin', rights = ${{ change_info: 1 }} WHERE chat_id = ${id} AND user_id = ${keeper.me.id}`;
  const can = (who: typeof owner, right: 'create_polls' | 'manage_nicks', topic?: number) =>
    may(service, db.get('chats', id) as ChatRow, db.get('members', id, who.me.id) as MemberRow, right, topic);
  expect([can(member, 'create_polls'), can(keeper, 'manage_nicks')]).toEqual([true, false]);

  const later = { create_polls: { was: 'use_stickers' }, manage_nicks: { was: 'change_info' } } as const;
  learnRights(service, later);
  // The member loses polls in the chat, where stickers were 0, but has them in the open channel,
  // whose exception allowed stickers. The keeper gains nicknames through `change_info`.
  expect([can(member, 'create_polls'), can(member, 'create_polls', open.id), can(keeper, 'manage_nicks')]).toEqual([false, true, true]);

  await owner.post(`/api/servers/${id}/everyone`, { perms: { create_polls: 1 } });
  // Both rights are in `rights_since` by now and are skipped, so the owner's 1 stays although
  // stickers are still 0.
  learnRights(service, later);
  expect((await member.get<Chat>(`/api/chats/${id}`)).perms).toMatchObject({ create_polls: 1, use_stickers: 0 });
});
