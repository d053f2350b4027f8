/*
 * Reads the server's answer about its service connections and turns it into the words and colours
 * shown. The answer is first brought into typed records; the other functions work on those and
 * keep no state. One classification by days left decides colour, expiry text and warning, so that
 * the three agree.
 */
import { asNumber, asText, expectRecord, isRecord, listOf } from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import { flag, number, type RecordBy, recordReader, text } from '#core/kit/records';
import { formatSurveillanceDate } from '../shared/surveillanceDates';

/** A service that the surveillance server calls, and the token that it has for it. */
export const serviceConnectionOf = recordReader('service', {
  key: text('key'),
  name: text('name'),
  baseUrl: text('baseUrl'),
  reachable: flag('reachable'),
  latencyMs: number('latencyMs'),
  error: text('error'),
  tokenMasked: text('tokenMasked'),
  tokenExp: text('tokenExp'),
  daysLeft: number('daysLeft'),
});
export type ServiceConnectionStatus = RecordBy<typeof serviceConnectionOf>;

export interface Connections {
  services: ServiceConnectionStatus[];
  checkedAt: string;
}

export function connectionsOf(answer: unknown): Connections {
  const body = expectRecord(answer);
  // Entries that are no records are dropped before the reader sees them, so they do not turn into
  // services.
  const services = listOf(body, 'services').filter(isRecord).map(serviceConnectionOf);
  // Where the server names no time of the check, the moment of reading the answer stands in.
  return { services, checkedAt: asText(body.checkedAt) || timeNow().toISOString() };
}

/**
 * Compared with the masked token as the server sends it, and also shown on the card, so a change
 * of wording would break the comparison.
 */
export const NOT_CONFIGURED = 'Not configured';

export const EXPIRY_COLOURS = {
  expired: { color: '#EF4444', background: '#FEF2F2', borderColor: '#FECACA' },
  expiring: { color: '#F59E0B', background: '#FFFBEB', borderColor: '#FDE68A' },
  valid: { color: '#10B981', background: '#F0FDF4', borderColor: '#A7F3D0' },
} as const;
export type ExpiryClass = keyof typeof EXPIRY_COLOURS;

/**
 * Unknown days count as valid, so that no alarm is raised without a reason. Otherwise 31 is valid,
 * 30 down to 1 expiring, and 0 or less expired.
 */
export function expiryClass(daysLeft: number | undefined): ExpiryClass {
  if (daysLeft === undefined || daysLeft > 30) return 'valid';
  return daysLeft > 0 ? 'expiring' : 'expired';
}

/** How long a token still works, and until which day. */
export function expiryText({ tokenMasked, tokenExp, daysLeft }: ServiceConnectionStatus) {
  // The order matters: without a token its expiry means nothing, so that is settled first. Quiet
  // results carry no date and get no colour on the card.
  if (tokenMasked === NOT_CONFIGURED || !tokenMasked) return { text: 'No token set', quiet: true };
  if (!tokenExp) return { text: 'No expiry claim', quiet: true };
  // Some servers send the seconds of the token itself.
  const seconds = asNumber(tokenExp);
  // A number below 1e11 is taken as seconds: 1801267200 becomes 1801267200000, which is 30 January
  // 2027 in UTC. A larger one is taken as milliseconds already. Where no number comes out, the
  // text itself is formatted.
  const date = formatSurveillanceDate(seconds ? seconds * (seconds < 1e11 ? 1000 : 1) : tokenExp, 'short');
  const kind = expiryClass(daysLeft);
  // The dash can appear only in the valid wording, since unknown days are classed as valid.
  const left = daysLeft ?? '—';
  const words = { expired: '⚠ Expired', expiring: `⚠ Expiring in ${left}d`, valid: `✓ ${left}d remaining` };
  return { text: words[kind], date, quiet: false };
}

/** What somebody has to do before the service stops answering. */
export function expiryWarning({ key, tokenMasked, daysLeft }: ServiceConnectionStatus): string {
  if (tokenMasked === NOT_CONFIGURED) return '';
  const kind = expiryClass(daysLeft);
  // The laboratory's key adds a second variable to the instruction, because its token stands in
  // two places.
  if (kind === 'expired')
    return `Token has expired. Update VELTO_BACKEND_SERVICE_TOKEN${key === 'velto-lis' ? ' → LIS_SERVICE_TOKEN' : ''} and restart the server.`;
  if (kind === 'expiring')
    return `Token expires in ${daysLeft} days. Plan rotation before expiry to avoid service disruption.`;
  return '';
}

/**
 * Compared with undefined so that a measured latency of 0 still reads 0ms.
 */
export const reachabilityText = ({ reachable, latencyMs }: ServiceConnectionStatus): string =>
  reachable ? `✓ Reachable${latencyMs === undefined ? '' : ` · ${latencyMs}ms`}` : '✗ Unreachable';
