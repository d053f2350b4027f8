import { asText } from '#core/kit/answers';
import { capital, withLetters } from '#core/kit/words';

/** A code as people read it, with whatever capitals it has: "lost_to_follow_up" is "Lost to follow up". */
export const humanizeKey = (key: unknown): string => capital(withLetters(asText(key).replaceAll('_', ' ')));
