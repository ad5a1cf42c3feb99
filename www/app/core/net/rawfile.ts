import { ApiError, NO_CONNECTION, parseJson } from '../api';
import { SERVER } from './servers';
import { token } from './session';

/** Loads a file that the service gives only to some users. `refused` is the error when the service doesn't say why. */
export async function fetchBytes(path: string, refused: string, signal?: AbortSignal): Promise<Blob> {
  try {
    const answer = await fetch(SERVER + path, { headers: { Authorization: `Bearer ${token}` }, signal });
    if (answer.ok) return await answer.blob();
    const data = parseJson(await answer.text()) as { error?: string } | null;
    throw new ApiError(data?.error ?? refused, answer.status);
  } catch (error) {
    throw error instanceof TypeError ? new ApiError(NO_CONNECTION) : error;
  }
}
