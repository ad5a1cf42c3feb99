/** A video player that the stage controls. */
export interface Player {
  readonly el: HTMLElement;
  /** The current position in s. */
  readonly time: number;
  /** The length in s; 0 until it is known. */
  readonly length: number;
  readonly playing: boolean;
  /** The stage corrects the position only if it is off by more than this, in s. */
  readonly slack: number;
  seek(to: number): void;
  play(): Promise<void> | void;
  pause(): void;
}

/** The events of a player. */
export interface Listener {
  /** Fires when the player is removed. */
  signal: AbortSignal;
  /** The player can seek now. */
  ready(): void;
  /** The player was started, paused or moved, by the user or by the stage. */
  acted(moved?: boolean): void;
  /** The player has stopped to load more data, or goes on. */
  waits(waiting: boolean): void;
  failed(why: string): void;
}
