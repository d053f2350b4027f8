import { asText } from '#core/kit/answers';

export const isBlank = (value: unknown): boolean => asText(value).trim() === '';

/** The parts that say something, joined; false stands for a part that does not apply. */
export const joinedWith = (separator: string, ...parts: readonly unknown[]): string =>
  parts
    .map(part => (part === false ? '' : asText(part).trim()))
    .filter(Boolean)
    .join(separator);

/** "Coral Bay · Surgery" */
export const dotted = (...parts: readonly unknown[]): string => joinedWith(' · ', ...parts);
