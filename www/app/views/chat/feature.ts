import { own } from '#common/own';
import type { Message, MessageType } from '#common/types';
import { type Act, showError } from '#kit/actions';
import type { Html } from '#kit/html';
import type { IconName } from '#kit/icons';
import { actionSheet } from '#kit/sheet';
import type { Body } from './bubbles/frame';
import type { ChatView } from './view';

/** One line of a menu, as a feature declares it. `when`, `label` and `sub` are asked anew each time the menu opens. */
export interface MenuChoice<About extends unknown[]> {
  /** Identifies the line in the menu's `ORDER`. */
  key: string;
  icon: IconName;
  label: string | ((...about: About) => string);
  /** A smaller second line. */
  sub?(...about: About): string;
  /** The line is always there when this is missing. */
  when?(...about: About): unknown;
  run(...about: About): unknown;
  danger?: boolean;
}

/** Something that stands around the text field. */
export interface FieldPart {
  /** Identifies the part in the composer's `ORDER`. */
  key: string;
  /** `above` the text in its box, `before` or `after` it in its line, or `under` the box. */
  at: 'above' | 'before' | 'after' | 'under';
  /** A single element, built together with the field. */
  markup: Html;
  /** Runs whenever the foot of the conversation is drawn. */
  draw?(view: ChatView): void;
}

/** A method's type is bivariant: an act that only polls have may declare its message as `Message<'poll'>`. */
export type MessageAct = { run(view: ChatView, message: Message, element: HTMLElement, event: MouseEvent): unknown }['run'];

export interface Cover {
  when(message: Message): unknown;
  body: Body;
}

/**
 * What one feature adds to the conversation. Each file in `features/` exports one as `feature`, and `import.meta.glob`
 * finds it. State for one conversation lies in a `WeakMap` by view; what opens on a tap loads with `import()`.
 */
export interface Feature {
  /** Draws messages that match a condition in place of their kind's own bubble (`BUBBLES`), as view-once and paid media. */
  covers?: Cover[];
  /** What a tap on an element of a sent message does, by the `data-act` of the element. */
  messageActs?: Record<string, MessageAct>;
  /** The menu that a long press on a message opens. */
  messageMenu?: MenuChoice<[view: ChatView, message: Message]>[];
  /** The menu at the head of the conversation. */
  chatMenu?: MenuChoice<[view: ChatView]>[];
  /** The menu behind the paper clip. */
  attachMenu?: MenuChoice<[view: ChatView]>[];
  /** The menu that a long press on the send button opens. These clear the field themselves. */
  sendMenu?: MenuChoice<[view: ChatView, text: string]>[];
  /** Bars above the text, buttons beside it, panels below. */
  fieldParts?: FieldPart[];
  /** What a tap on an element around the field does, by the `data-act` of the element. */
  fieldActs?(view: ChatView): Record<string, Act>;
  /** Runs once for each text field. What it starts ends with the view's signal. */
  onField?(view: ChatView, field: HTMLTextAreaElement): void;
  /** Runs when a conversation opens. What it starts ends with the view's signal. */
  onOpen?(view: ChatView): void;
  /** Runs on a step back, before the conversation closes. True when the feature has closed something of its own instead. */
  onBack?(view: ChatView): boolean;
}

const features: Feature[] = [];
let bubbles: Record<string, Body> = {};
const covers: Cover[] = [];

export function addFeature(feature: Feature): void {
  features.push(feature);
  covers.push(...(feature.covers ?? []));
}

/** What draws each kind of message. Lines of the service (`system`) have no bubble. */
export type Bubbles = { [T in Exclude<MessageType, 'system'>]: Body<T> };

export function setBubbles(all: Bubbles): void {
  bubbles = all as Record<string, Body>;
}

export const bubbleOf = (message: Message): Body | undefined =>
  covers.find(({ when }) => when(message))?.body ?? own(bubbles, message.type);

type Item<T> = T extends readonly (infer I)[] ? I : NonNullable<T>;

/** What all features declare for one place, in one list. */
export const gather = <P extends keyof Feature>(place: P): Item<NonNullable<Feature[P]>>[] =>
  features.flatMap((feature) => (feature[place] ?? []) as Item<NonNullable<Feature[P]>>[]);

/** Sorts by the keys in `order`; items that `order` doesn't name come last. */
export function inOrder<T extends { key: string }>(items: T[], order: string): T[] {
  const keys = order.split(' ');
  const at = ({ key }: T) => keys.indexOf(key) + 1 || Number.POSITIVE_INFINITY;
  return items.toSorted((a, b) => at(a) - at(b) || 0);
}

/** One line of an open menu, with its texts filled in. */
export interface Choice {
  key: string;
  icon: IconName;
  label: string;
  sub?: string;
  danger?: boolean;
  /** Shows a toast when the action fails. */
  run(): Promise<void>;
}

export const choicesOf = <About extends unknown[]>(entries: MenuChoice<About>[], order: string, ...about: About): Choice[] =>
  inOrder(entries, order)
    .filter(({ when }) => !when || when(...about))
    .map(({ label, sub, run, ...rest }) => ({
      ...rest,
      label: typeof label === 'string' ? label : label(...about),
      sub: sub?.(...about),
      run: async () => {
        try {
          await run(...about);
        } catch (error) {
          showError(error);
        }
      },
    }));

export async function offer(choices: Choice[], title = ''): Promise<void> {
  if (!choices.length) return;
  const picked = await actionSheet(
    choices.map((choice) => ({ ...choice, value: choice })),
    title,
  );
  await picked?.run();
}
