export const isVisual = (file: Blob): boolean => /^(image|video)\//.test(file.type);

/** One message with some of the files. */
export interface Batch {
  type: 'image' | 'gif' | 'video' | 'album' | 'file';
  files: File[];
  caption: string;
}

export interface BatchOptions {
  asFile?: boolean;
  once?: boolean;
  price?: number;
  /** Don't group pictures into albums. */
  single?: boolean;
}

const ALBUM = 10;

/** Splits files into messages: GIFs alone, pictures and videos as albums, then the other files. */
export function cutFiles(files: readonly File[], { asFile, once, price, single }: BatchOptions = {}, caption = ''): Batch[] {
  const batches: Batch[] = [];
  const add = (type: Batch['type'], ...group: File[]) => batches.push({ type, files: group, caption: '' });

  // A view-once picture sent as a file could be kept by the receiver.
  const visual = asFile && !once ? [] : files.filter(isVisual);
  // Only pictures and videos can be paid or view-once, so a GIF with such an option is sent as a picture.
  const moves = (file: File) => file.type === 'image/gif' && !once && !price;
  for (const gif of visual.filter(moves)) add('gif', gif);

  const still = visual.filter((file) => !moves(file));
  const size = once || single ? 1 : ALBUM;
  for (let at = 0; at < still.length; at += size) {
    const group = still.slice(at, at + size);
    if (group.length > 1) add('album', ...group);
    else add(group[0].type.startsWith('video/') ? 'video' : 'image', group[0]);
  }
  for (const file of files) if (!visual.includes(file)) add('file', file);

  const bearer = batches.find(({ type }) => type !== 'gif') ?? batches[0];
  if (bearer) bearer.caption = caption;
  return batches;
}
