import { asText, type Fields } from '#core/kit/answers';

const URGENT = ['stat', 'urgent'];

const rankOf = ({ status, urgency }: Fields): number => {
  const at = URGENT.indexOf(asText(urgency).toLowerCase());
  return at < 0 || asText(status) !== 'pending' ? URGENT.length : at;
};

/** What is urgent and not decided yet stands first; all others stay in the order in which they came. */
export const urgentFirst = <T extends object>(requests: readonly T[]): T[] =>
  requests.toSorted((a, b) => rankOf(a as Fields) - rankOf(b as Fields));
