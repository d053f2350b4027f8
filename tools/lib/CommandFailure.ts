/** A failure whose message says all that the person at the terminal needs. */
export class CommandFailure extends Error {
  override name = 'CommandFailure';
}
