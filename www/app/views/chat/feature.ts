import type { Message, MessageType } from '#common/types';
import { type Act, showError } from '#kit/actions';
import type { Html } from '#kit/html';
import type { IconName } from '#kit/icons';
import { actionSheet } from '#kit/sheet';
import type { Body } from './bubbles/frame';
import type { ChatView } from './view';

/** One thing to choose in a menu. Whether it is there, and what it says, is asked anew each time the menu opens. */
export interface Entry<About extends unknown[]> {
  /** Names it, and finds its place in the menu. */
  key: string;
  icon: IconName;
  label: string | ((...about: About) => string);
  /** A smaller second line. */
  sub?(...about: About): string;
  /** Always, when not given. */
  when?(...about: About): unknown;
  run(...about: About): unknown;
  danger?: boolean;
}

/** Something that stands around the text field. */
export interface FieldPart {
  /** Names it, and finds its place among those that stand at the same side. */
  key: string;
  /** Above the text in its box, before or after it in its line, or under the box. */
  at: 'above' | 'before' | 'after' | 'under';
  /** Its one element, built with the field. */
  markup: Html;
  /** Brings it in line with the view, whenever the foot of the conversation is drawn. */
  draw?(view: ChatView): void;
}

/** A method's type, so that an act which only one kind of bubble has may name that kind of message. */
export type MessageAct = { run(view: ChatView, message: Message, element: HTMLElement, event: MouseEvent): unknown }['run'];

export interface Cover {
  when(message: Message): unknown;
  body: Body;
}

/**
 * What one feature adds to the conversation. Each is a file in `features/` that exports it as `feature`, and is found there
 * by itself. What it remembers of a conversation lies in a `WeakMap` by view; what opens on a tap loads with `import()`.
 */
export interface Feature {
  /** Draws the messages of these kinds. */
  bubbles?: { [T in MessageType]?: Body<T> };
  /** Draws some messages in another way than their kind would: those that open only under conditions. */
  covers?: Cover[];
  /** What a tap on an element of a sent message does, by the `data-act` of the element. */
  messageActs?: Record<string, MessageAct>;
  /** In the menu that a long press on a message opens. */
  messageMenu?: Entry<[view: ChatView, message: Message]>[];
  /** In the menu at the head of the conversation. */
  chatMenu?: Entry<[view: ChatView]>[];
  /** Behind the paper clip. */
  attachMenu?: Entry<[view: ChatView]>[];
  /** Other ways to send the text, behind a long press on the send button. They clear the field themselves. */
  sendMenu?: Entry<[view: ChatView, text: string]>[];
  /** Bars above the text, buttons beside it, panels below. */
  fieldParts?: FieldPart[];
  /** What a tap on an element around the field does, by the `data-act` of the element. */
  fieldActs?(view: ChatView): Record<string, Act>;
  /** Runs once for each text field: for what follows the typing. It ends with the view's signal. */
  onField?(view: ChatView, field: HTMLTextAreaElement): void;
  /** Runs when a conversation opens. What it starts ends with the view's signal. */
  onOpen?(view: ChatView): void;
  /** A step back, before it closes the conversation: true when there was something else to close. */
  onBack?(view: ChatView): boolean;
}

const features: Feature[] = [];
const bubbles = new Map<string, Body>();
const covers: Cover[] = [];

export function addFeature(feature: Feature): void {
  features.push(feature);
  for (const [kind, body] of Object.entries(feature.bubbles ?? {})) bubbles.set(kind, body as Body);
  covers.push(...(feature.covers ?? []));
}

/** How a message is drawn, if any feature knows. */
export const bubbleOf = (message: Message): Body | undefined => covers.find(({ when }) => when(message))?.body ?? bubbles.get(message.type);

type Item<T> = T extends readonly (infer I)[] ? I : NonNullable<T>;

/** What all features bring to one place. */
export const gather = <P extends keyof Feature>(place: P): Item<NonNullable<Feature[P]>>[] =>
  features.flatMap((feature) => (feature[place] ?? []) as Item<NonNullable<Feature[P]>>[]);

/** Sorts by the keys in `order`; what it doesn't name comes last. */
export function inOrder<T extends { key: string }>(items: T[], order: string): T[] {
  const keys = order.split(' ');
  const at = ({ key }: T) => keys.indexOf(key) + 1 || Number.POSITIVE_INFINITY;
  return items.toSorted((a, b) => at(a) - at(b) || 0);
}

/** One line of an open menu. */
export interface Choice {
  key: string;
  icon: IconName;
  label: string;
  sub?: string;
  danger?: boolean;
  /** Does it, and tells the user when that fails. */
  run(): Promise<void>;
}

/** What a menu offers this time. */
export const choicesOf = <About extends unknown[]>(entries: Entry<About>[], order: string, ...about: About): Choice[] =>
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

/** Offers the choices in a sheet and carries out the one that is picked. */
export async function offer(choices: Choice[], title = ''): Promise<void> {
  if (!choices.length) return;
  const picked = await actionSheet(
    choices.map((choice) => ({ ...choice, value: choice })),
    title,
  );
  await picked?.run();
}
