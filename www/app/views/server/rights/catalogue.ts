import type { ServerPerms } from '#common/records/server';
import type { Chat, Role } from '#common/types';
import { api } from '#core/api';
import { list, number, object, record, text } from '#core/records';
import { showError } from '#kit/actions';
import { stillWanted } from '#kit/pages';

const role = record<Role>({ id: number, name: text, color: text, icon: text, position: number }, ['id', 'name']);
const answer = record<ServerPerms>(
  {
    perms: object,
    hints: object,
    channel_keys: list(text),
    own: list(text),
    roles: list(role),
    everyone: object,
    verify_levels: list(text),
  },
  ['perms', 'groups'],
  { hints: {}, channel_keys: [], roles: [], everyone: {}, verify_levels: [] },
);

const FRESH_MS = 20_000;

let last: { id: number; at: number; perms: ServerPerms } | undefined;

/** All rights that exist on a server. An answer is reused for some seconds, except with `fresh`. */
export async function permMeta(id: number, fresh = false): Promise<ServerPerms> {
  if (!fresh && last?.id === id && Date.now() - last.at < FRESH_MS) return last.perms;
  const perms = await api.get(`/api/servers/${id}/perms`, { as: answer });
  last = { id, at: Date.now(), perms };
  return perms;
}

/** Fetches the rights for a page that edits them. Null after an error, which has a toast, or when the user has gone elsewhere. */
export async function permsFor({ id }: Chat): Promise<ServerPerms | null> {
  const wanted = stillWanted();
  try {
    const perms = await permMeta(id, true);
    return wanted() ? perms : null;
  } catch (error) {
    if (wanted()) showError(error);
    return null;
  }
}
