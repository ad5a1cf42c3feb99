/** Permissions that every mini-app has. */
const HARMLESS = 'clipboard-write; fullscreen; autoplay';

/** Browsers grant these permissions to the whole application at once. The values are the names shown to the user. */
const SENSES = { geolocation: 'геопозицию', camera: 'камеру', microphone: 'микрофон' };
type Sense = keyof typeof SENSES;

/** Bots that the user has given these permissions. */
const trusted = new Set<number>();

const isGranted = async (name: Sense): Promise<boolean> => {
  try {
    return (await navigator.permissions.query({ name: name as PermissionName })).state === 'granted';
  } catch {
    // Some browsers can't be asked: they show a prompt for each page.
    return false;
  }
};

export interface Features {
  /** The value of the frame's `allow` attribute. */
  allow: string;
  held: string[];
}

/**
 * The permissions of a mini-app's frame. After the user has allowed the microphone once, for a voice message, the
 * browser no longer asks, and any bot's page could listen. So permissions that the application already has are `held`
 * back until the user allows them for this bot.
 */
export async function featuresOf(bot: number): Promise<Features> {
  const senses = Object.keys(SENSES) as Sense[];
  const granted = trusted.has(bot) ? [] : await Promise.all(senses.map(isGranted));
  const free = senses.filter((_, i) => !granted[i]);
  return { allow: [HARMLESS, ...free].join('; '), held: senses.filter((sense) => !free.includes(sense)).map((sense) => SENSES[sense]) };
}

export const trust = (bot: number): void => void trusted.add(bot);
