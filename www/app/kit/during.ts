import { type Toast, toast } from './toast';

/** As long as a timer can wait. */
const NO_END = 2 ** 31 - 1;

/** Says what goes on for as long as it does. `say` changes the words, for what counts up. */
export async function during<T>(text: string, work: (say: Toast['say']) => Promise<T>): Promise<T> {
  const line = toast(text, NO_END);
  try {
    return await work(line.say);
  } finally {
    line();
  }
}
