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

/** Everything that can be allowed on a server, as of the last seconds, or asked for anew where it is to be changed. */
export async function permMeta(id: number, fresh = false): Promise<ServerPerms> {
  if (!fresh && last?.id === id && Date.now() - last.at < FRESH_MS) return last.perms;
  const perms = await api.get(`/api/servers/${id}/perms`, { as: answer });
  last = { id, at: Date.now(), perms };
  return perms;
}

/** For the pages that change it. Nothing when it doesn't come, which the user is told, or isn't wanted any more. */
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
