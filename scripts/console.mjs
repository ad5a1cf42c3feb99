import { readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';

/**
 * Sends a command to the console of the running service. False if none runs. The key is in the data folder, so only its owner can
 * do this.
 */
export async function tellService(line) {
  const folder = resolve(process.env.DATA || 'data');
  try {
    const [url, , key] = readFileSync(join(folder, 'running'), 'utf8').split(' ');
    const headers = { 'Content-Type': 'application/json' };
    const answer = await fetch(`${url}/api/console`, { method: 'POST', headers, body: JSON.stringify({ key, line }) });
    const { said, error } = await answer.json();
    console.log(said ?? error);
    return answer.ok;
  } catch {
    console.error(`No service is running with the data in ${folder}. DATA names another folder`);
    return false;
  }
}
