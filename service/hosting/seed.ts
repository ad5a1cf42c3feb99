/*
 * Lays the files of one bot's project into its folder, then adds the row that names `main.js` as
 * the entry and marks the project as wanted, with a site.
 */
import type { Seed } from '../base/seed';
import { folderOf, Project } from './project';

const FILES = ['main.js', 'places.json'];

/** The project of a bot in the first data. */
export function seedProject(seed: Seed): void {
  const { service, now } = seed;
  const { id } = seed.user('kruzhka_bot');
  const files = FILES.map((name): [string, Buffer] => [name, seed.read(`hosting/seed/kruzhka/${name}`)]);
  new Project(folderOf(service, id), Number.POSITIVE_INFINITY).takeIn(new Map(files));
  service.db.add('bot_projects', { bot_id: id, entry: 'main.js', site: true, autorestart: true, wanted: true, deployed_at: now });
}
