import { asText } from '../kit/answers';

/** Servers have many words for how somebody is: which of them call for somebody soon. */
export function gravityOf(condition: unknown): 'critical' | 'warning' | undefined {
  const word = asText(condition).toLowerCase();
  if (word.includes('crit')) return 'critical';
  return /warn|serious|guarded|unstable|deteriorat/.test(word) ? 'warning' : undefined;
}
