import { statusOf } from '#core/http/ApiError';

/** Whoever has no right to ask is told whom to turn to. */
export async function sendRequest<T>(request: Promise<T>, refused: string): Promise<T> {
  try {
    return await request;
  } catch (error) {
    if (statusOf(error) === 403) throw new Error(refused);
    throw error;
  }
}
