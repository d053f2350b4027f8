import { asText } from '#core/kit/answers';

/** A code as people read it, with whatever capitals it has: "lost_to_follow_up" is "Lost to follow up". */
export function humanizeKey(key: unknown): string {
  const words = asText(key).replaceAll('_', ' ');
  return words.charAt(0).toUpperCase() + words.slice(1);
}
