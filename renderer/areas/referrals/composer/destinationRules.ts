/*
 * Turns the routing answers about a destination into what the composer shows: a status for an
 * entry in a list, a note for the chosen route, and short sublines. The functions are pure and
 * share the same four status kinds. In both the status and the note a block outranks a required
 * reason, which outranks a warning. Whether the rule is enforced changes selectability or wording,
 * but not the kind.
 */
import { specialtyOfDepartment } from '#areas/specialty/vocabulary';
import type {
  DestinationEntry,
  OutsideFacilityEntry,
  ReceivingDepartment,
  RoutePreview,
} from '../services/destinations';
import { dotted } from '../shared/joinedText';
import { levelDirection } from '../vocabulary';

export interface DestinationStatus {
  kind: 'ok' | 'warn' | 'reason' | 'blocked';
  selectable: boolean;
  message: string;
}

/** Whether a patient may be sent there. A rule that is not enforced yet is only recorded. */
export function destinationStatus(entry: DestinationEntry, enforcing = false): DestinationStatus {
  // An entry without routing falls through the checks on the effect and can end as "ok" with an
  // empty message.
  const { effect, message } = entry.routing ?? {};
  // The kind stays "blocked" even when the entry is selectable, so callers have to read the two
  // fields separately.
  const blocked = (text: string): DestinationStatus => ({
    kind: 'blocked',
    selectable: !enforcing,
    message: text,
  });
  if (effect === 'block') return blocked(message || 'Referrals to this facility are not allowed.');
  // Only an explicit false refuses; an unset flag lets the entry through.
  if (entry.receivesReferrals === false)
    return blocked('This facility does not take referrals at its level.');
  if (effect === 'allow_with_reason')
    return { kind: 'reason', selectable: true, message: message || 'Give the reason for skipping a level.' };
  return { kind: effect === 'warn' ? 'warn' : 'ok', selectable: true, message: message ?? '' };
}

/** Whether a caller that begins a referral had this department in mind: by its template, or by its specialty. */
export const isMeant = (department: ReceivingDepartment, meant: readonly string[] = []): boolean =>
  [department.templateCode, specialtyOfDepartment(department)?.code].some(
    code => code !== undefined && meant.includes(code),
  );

type Leveled = Pick<DestinationEntry, 'levelLabel' | 'tier' | 'tierEstimated'>;

export function facilityLevelLabel(place: Leveled | null | undefined): string {
  if (!place) return '';
  if (place.levelLabel) return place.levelLabel;
  // Compared with undefined and null instead of tested for truth, so tier 0 gives "Level 0".
  if (place.tier === undefined || place.tier === null) return 'No level';
  return `${place.tierEstimated ? '~' : ''}Level ${place.tier}`;
}

/**
 * One decimal below 10 km and none from there on: 7.54 gives "7.5 km" and 12.3 gives "12 km".
 * Without a number the result is false, not a text.
 */
const distanceText = (kilometres: number | undefined | null) =>
  typeof kilometres === 'number' && `${kilometres.toFixed(kilometres < 10 ? 1 : 0)} km`;

/** "Level 4 · ↑ Higher level · 7.5 km" */
export function destinationSubline(entry: DestinationEntry): string {
  const { arrow, label } = levelDirection(entry.direction);
  return dotted(facilityLevelLabel(entry), `${arrow} ${label}`, distanceText(entry.distanceKm));
}

export function outsideFacilitySubline(entry: OutsideFacilityEntry | null | undefined): string {
  if (!entry) return '';
  // At most the first three specialties are named, to keep the line short.
  return dotted(
    entry.kind === 'private' ? 'Your facility’s list' : 'Verified',
    entry.isOverseas ? 'Overseas' : entry.countryCode,
    Boolean(entry.estimatedTier) && `~Level ${entry.estimatedTier}`,
    entry.specialties?.slice(0, 3).join(', '),
  );
}

export interface RouteNote {
  kind: DestinationStatus['kind'];
  /** Stands out before the rest of the first line. */
  direction: string;
  text: string;
  message: string;
}

/** What the server says of the way to the chosen facility. */
export function routeNote(route: RoutePreview | undefined): RouteNote | undefined {
  if (!route) return undefined;
  const { effect, message = '', enforcing } = route;
  // The reason follows the route's reasonRequired flag here, whereas destinationStatus reads it
  // from the effect.
  const kind =
    effect === 'block' ? 'blocked' : route.reasonRequired ? 'reason' : effect === 'warn' ? 'warn' : 'ok';
  const { arrow, label } = levelDirection(route.direction);
  // An unset enforcing flag counts as not enforced. The suffix is added only to a message that has
  // text, so an empty one stays empty.
  const isRecorded = kind === 'blocked' && !enforcing;
  return {
    kind,
    direction: `${arrow} ${label}`,
    text: dotted(
      route.pathway === 'back_referral'
        ? 'Back-referral (patient returned for follow-up)'
        : 'Referral to another facility',
      route.tierEstimated && 'level estimated from facility type',
    ),
    message: message && `${message}${isRecorded ? ' (not enforced yet — it will be recorded)' : ''}`,
  };
}
