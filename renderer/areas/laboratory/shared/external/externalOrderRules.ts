import { readableUnits } from '#core/display/measures';
import { asText, type Fields } from '#core/kit/answers';
import type {
  ExternalDiagnosticOrder,
  ExternalOrderItem,
  ExternalOrderResult,
} from '../../services/externalDiagnosticsService';
import { isCriticalFlag } from './orderWords';
import { deriveResultFlag } from './resultFlags';

export const isImaging = ({ domain }: ExternalOrderItem): boolean => /^imaging$/i.test(domain ?? '');

/** Dangerous, but nothing shows on which side of its range: a word, a value that somebody marked by hand. */
export function isCriticalAlone({ flag, value, referenceRange }: ExternalOrderResult): boolean {
  if (!isCriticalFlag(flag)) return false;
  const side = deriveResultFlag(asText(value), asText(referenceRange));
  return !side || !asText(flag).startsWith(side.charAt(0));
}

/** Newest first; an order without a time counts as the oldest. */
export const newestOrders = (orders: readonly ExternalDiagnosticOrder[]): ExternalDiagnosticOrder[] =>
  orders.toSorted((a, b) => (b.createdAt ?? '').localeCompare(a.createdAt ?? ''));

/** The specimen has been taken here, and nobody has said yet that it left. */
export const awaitsShipping = ({ items = [] }: ExternalDiagnosticOrder): boolean =>
  items.some(({ domain, status = '' }) => domain === 'lab' && ['ordered', 'sent'].includes(status));

export const isNormal = (flag: unknown): boolean => /^n?$/i.test(asText(flag));

/** What the provider asked and was told: "Fasting for how many hours? 8". */
export const answersText = (answers: Fields | undefined): string =>
  Object.entries(answers ?? {})
    .map(([question, answer]) => [question, asText(answer).trim()])
    .filter(([, answer]) => answer)
    .map(([question, answer]) => (question === 'answer' ? answer : `${question} ${answer}`))
    .join(' · ');

export const valueText = ({ result }: ExternalOrderItem): string =>
  readableUnits([result?.value, result?.unit].map(asText).filter(Boolean).join(' '));
