/** What every page in a frame may do. */
const HARMLESS = 'clipboard-write; fullscreen; autoplay';

/** What a browser asks for once for all pages of a window, and how it is called here. */
const SENSES = { geolocation: 'геопозицию', camera: 'камеру', microphone: 'микрофон' };
type Sense = keyof typeof SENSES;

/** The bots whose pages the user has let see and hear. */
const trusted = new Set<number>();

const isGranted = async (name: Sense): Promise<boolean> => {
  try {
    return (await navigator.permissions.query({ name: name as PermissionName })).state === 'granted';
  } catch {
    // A browser that doesn't tell asks for each page.
    return false;
  }
};

export interface Features {
  /** As frames name it. */
  allow: string;
  held: string[];
}

/**
 * What a frame allows its page. Somebody who has once let the application use the microphone, for a voice message, isn't asked by
 * the browser any more, and the page of any bot could listen. So what the application already has is `held` back until the user
 * says otherwise; for the rest the browser asks.
 */
export async function featuresOf(bot: number): Promise<Features> {
  const senses = Object.keys(SENSES) as Sense[];
  const granted = trusted.has(bot) ? [] : await Promise.all(senses.map(isGranted));
  const free = senses.filter((_, i) => !granted[i]);
  return { allow: [HARMLESS, ...free].join('; '), held: senses.filter((sense) => !free.includes(sense)).map((sense) => SENSES[sense]) };
}

export const trust = (bot: number): void => void trusted.add(bot);
