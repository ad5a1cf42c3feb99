/** A puzzle against bots: find the items of one kind among others. */
export interface Puzzle {
  prompt: string;
  items: string[];
}

export interface BotCheck extends Puzzle {
  required: boolean;
}
