/*
 * Lets people search the servers that chose to be listed, and lets those who may change a server's
 * info manage its listing. The listing row holds the choice, games and tags, while the rest of an
 * answer is gathered from the chat, its members and its running calls at each request. Saving
 * merges the form with the stored row, checks it, stores it and logs the differences.
 */
import { LENGTHS, MOST_OF } from '#common/limits';
import { folded } from '#common/messages/plaintext';
import type { CatalogAnswer, CatalogListing } from '#common/records/server';
import * as check from '../base/check';
import { merged } from '../base/merged';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { callIn } from '../calls/rooms';
import { countMembers } from '../chatlist/records';
import { changedList, changedWords, flipped, logOnServer } from '../chats/audit';
import { onlineIn } from '../chats/members';
import type { ChatRow } from '../chats/tables';
import { serverFor } from './records';
import type { ListingRow } from './tables';

/**
 * Suggestions for the client. Saving doesn't compare games with this list, so a server may name
 * others.
 */
export const GAMES = [
  'Counter-Strike 2',
  'Dota 2',
  'Minecraft',
  'VALORANT',
  'Fortnite',
  'PUBG',
  'GTA V',
  'Roblox',
  'Genshin Impact',
  'Rust',
];
/**
 * Also suggestions, but their count limits how many tags a server may have.
 */
export const TOPICS = ['Общение', 'Настольные игры', 'Музыка', 'Кино', 'Аниме', 'Учёба', 'Программирование', 'Творчество', 'Спорт'];

/**
 * Cuts the answer after sorting, so the largest matching servers remain.
 */
const MOST = 100;

/** The catalogue of public servers. */
export function catalogue(service: Service): void {
  const { db, routes } = service;

  routes.on('GET /api/server-catalog', ({ me, query }): CatalogAnswer => {
    // A missing parameter becomes an empty text, which fits everything: without parameters the
    // answer starts from the whole catalogue.
    const asked = (name: string) => folded((query.get(name) ?? '').trim());
    const [q, game, tag] = [asked('q'), asked('game'), asked('tag')];
    // Being public is checked here again, because a server can turn private after it was listed
    // and its row stays.
    const rows = db.all<ListingRow & ChatRow>`
      SELECT chats.*, games, tags FROM server_listings JOIN chats ON chats.id = chat_id WHERE listed AND is_public AND server`;
    // A game or tag must equal the asked name in full, apart from what folding evens out, while
    // `q` may be any part of the title, description, games or tags.
    const has = (names: string[], name: string) => !name || names.some((one) => folded(one) === name);
    const fits = ({ title, description = '', games, tags }: ListingRow & ChatRow) =>
      has(games, game) && has(tags, tag) && [title, description, ...games, ...tags].some((text) => folded(text).includes(q));
    const servers = rows.filter(fits).map((chat) => {
      const { id, title, description, avatar = null, color, banner = null, verified, games, tags } = chat;
      // Calls are looked up by the negative id of their channel. A channel without a call adds 0.
      const voices = db.values<number>`SELECT id FROM topics WHERE chat_id = ${id} AND kind IN ('voice', 'video')`;
      return {
        id,
        title,
        description,
        avatar,
        color,
        banner,
        verified,
        games,
        tags,
        online: onlineIn(service, id),
        members: countMembers(service, chat),
        in_voice: voices.reduce((sum, channel) => sum + (callIn(service, -channel, me.id)?.count ?? 0), 0),
        joined: !!db.get('members', id, me.id),
      };
    });
    // Member counts are needed for all matches, not just the ones returned, since they decide the
    // order.
    servers.sort((a, b) => b.members - a.members);
    return { servers: servers.slice(0, MOST), games: GAMES, topics: TOPICS };
  });

  routes.on('GET /api/servers/:id/catalog', ({ me, id }): CatalogListing => {
    const { chat } = serverFor(service, id, me, 'change_info');
    // A server that never saved a listing has no row and gets an unlisted, empty one.
    const { listed = false, games = [], tags = [] } = db.get('server_listings', id) ?? {};
    return { listed, games, tags, games_list: GAMES, topics: TOPICS, is_public: !!chat.is_public, username: chat.username ?? null };
  });

  routes.on('POST /api/servers/:id/catalog', ({ me, id, body: sent }) => {
    const { chat } = serverFor(service, id, me, 'change_info');
    const { listed: isListed = false, games: known = [], tags = [] } = db.get('server_listings', id) ?? {};
    // The stored values go in as the known state, so the checks below work on the merged result
    // rather than on the bare request.
    const body = merged(sent, { listed: isListed, games: known, tags });
    const listed = check.flag(body.listed, 'Каталог');
    // The condition applies to being listed alone. A server that has lost its public name can
    // still save games or take itself off the catalogue.
    if (listed && !(chat.is_public && chat.username)) refuse(400, 'В каталоге бывают только публичные серверы со ссылкой @');
    // Removes exact duplicates after the length check, so repeated names count towards `most`.
    const names = (value: unknown, what: string, most: number) => [
      ...new Set(check.list(value ?? [], what, most).map((one) => check.text(one, what, LENGTHS.game, 1))),
    ];
    const games = names(body.games, 'Игры', MOST_OF.games);
    const listing = { listed, games, tags: names(body.tags, 'Темы', TOPICS.length) };
    db.put('server_listings', { chat_id: id, ...listing });
    // The log compares the row read at the start with the new listing, so the old values must be
    // read before the row is replaced.
    const words = { listed: flipped('показывать в каталоге'), games: changedList('игры'), tags: changedList('темы') };
    logOnServer(service, id, 'catalog_update', me, {
      details: { changed: changedWords({ listed: isListed, games: known, tags }, listing, words) },
    });
  });
}
