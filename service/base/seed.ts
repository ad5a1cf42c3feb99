import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { userByName } from '../people/names';
import type { UserRow } from '../people/tables';
import { uploadFolder, uploadName } from '../uploads/files';
import type { Service } from './service';

/** The folder `service/` with its files, whether this runs from there or was built. */
function sources(): string {
  const here = fileURLToPath(new URL('.', import.meta.url));
  return [join(here, '..'), join(here, '../../service')].find((folder) => existsSync(join(folder, 'base'))) as string;
}

/** What helps the areas to fill a new data folder. Nothing of it waits, so that the folder has all of it or nothing. */
export class Seed {
  readonly now = Date.now();
  private uploads = new Map<string, string>();

  constructor(readonly service: Service) {}

  user(name: string): UserRow {
    const found = userByName(this.service.db, name);
    if (!found) throw new Error(`Nobody is called ${name}: does this area need the one that brings them?`);
    return found;
  }

  /** What a file of the service's folders holds. */
  read(path: string): Buffer {
    return readFileSync(join(sources(), path));
  }

  /** Puts a file among the uploaded ones and gives its address: `seed.upload('music/seed/rain.mp3', 'audio/mpeg')`. */
  upload(path: string, mime: string, name = basename(path)): string {
    const key = `${path} ${name}`;
    let address = this.uploads.get(key);
    if (!address) this.uploads.set(key, (address = this.store(this.read(path), mime, name)));
    return address;
  }

  /** The same for what no file holds. */
  store(content: string | Buffer, mime: string, name: string): string {
    const id = uploadName(name);
    writeFileSync(join(uploadFolder(this.service), id), content);
    this.service.db.add('uploads', { id, name, size: Buffer.byteLength(content), mime, user_id: 0 });
    return `/uploads/${id}`;
  }
}
