import { type Toast, toast } from './toast';

/** The longest time that `setTimeout` takes, in ms. */
const NO_END = 2 ** 31 - 1;

/** Shows a toast while the work goes on. `update` changes its text. */
export async function during<T>(text: string, work: (update: Toast['update']) => Promise<T>): Promise<T> {
  const line = toast(text, NO_END);
  try {
    return await work(line.update);
  } finally {
    line();
  }
}
