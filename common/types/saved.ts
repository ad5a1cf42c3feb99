/** A folder of the saved messages. */
export interface SavedFolder {
  id: number;
  name: string;
  emoji: string;
  count: number;
}

/** What sorts the saved messages. */
export interface SavedMeta {
  folders: SavedFolder[];
  tags: { tag: string; count: number }[];
}
