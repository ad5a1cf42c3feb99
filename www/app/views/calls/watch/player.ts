/** Shows one film, and does what the stage asks of it. */
export interface Player {
  readonly el: HTMLElement;
  /** Where it is, in s. */
  readonly time: number;
  /** How long the film is, in s; 0 while that isn't known. */
  readonly length: number;
  readonly playing: boolean;
  /** How far from the others it may be before it is moved, in s. */
  readonly slack: number;
  seek(to: number): void;
  play(): Promise<void> | void;
  pause(): void;
}

/** What a player tells the stage. */
export interface Listener {
  /** Fires when the player is taken away. */
  signal: AbortSignal;
  /** It can be moved now. */
  ready(): void;
  /** It was started or stopped, or has moved to another place: by the user, or because the stage has asked for it. */
  acted(moved?: boolean): void;
  /** It stands still until more has loaded, or goes on. */
  waits(waiting: boolean): void;
  failed(why: string): void;
}
