/** A folder of the saved messages. */
export interface SavedFolder {
  id: number;
  name: string;
  emoji: string;
  count: number;
}

/** The folders and tags of the saved messages. */
export interface SavedMeta {
  folders: SavedFolder[];
  tags: { tag: string; count: number }[];
}
