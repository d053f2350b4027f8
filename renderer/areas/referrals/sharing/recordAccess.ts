import type { Fields } from '#core/kit/answers';
import { type DateValue, parseMoment, SHORT_MONTHS } from '#core/kit/dates';
import { capital } from '#core/kit/words';
import type { DataSharingRequest, RecordLocation } from '../services/dataSharingService';
import { type HistoryScopePayload, PRESET_ORDER, sharedSectionLabel } from '../services/historyScope';

/** "visit" of "Visits", where there is exactly one. */
const wordFor = (section: string, count: number) => {
  const label = sharedSectionLabel(section).toLowerCase();
  return count === 1 ? label.replace(/s$/, '') : label;
};

/** "12 visits · 1 lab result", the most first. */
export function recordCountsText(counts: RecordLocation['sections']): string {
  const given = Object.entries(counts ?? {}).filter(([, count]) => count > 0);
  if (given.length === 0) return 'Registered, no records yet';
  return given
    .sort(([, a], [, b]) => b - a)
    .map(([section, count]) => `${count} ${wordFor(section, count)}`)
    .join(' · ');
}

/** "Mar 2024" */
export function monthText(value: DateValue): string {
  const date = parseMoment(value);
  return date ? `${SHORT_MONTHS[date.getMonth()]} ${date.getFullYear()}` : '';
}

/** The months between which there are records. */
export function recordDateRange(first?: string, last?: string): string {
  if (!last || last === first) return monthText(first);
  return `${monthText(first)} – ${monthText(last)}`;
}

/** What this facility may see of another one's records; empty for nothing. */
export function accessStateLabel(access: RecordLocation['access']): string {
  if (access?.state === 'shared')
    return access.route === 'break_glass' ? 'Emergency access' : 'Shared with you';
  if (access?.state !== 'requested') return '';
  return access.stage === 'at_via' ? 'Requested (with the referrer)' : 'Requested';
}

export interface RequestRoute {
  key: string;
  label: string;
  help: string;
  route?: string;
  viaFacilityId?: string;
  emergency?: boolean;
}

/** The ways in which records can be asked for. */
export function recordsRequestRoutes(location: RecordLocation | null | undefined): RequestRoute[] {
  if (!location) return [];
  const { name = 'the facility', via = [] } = location;
  return [
    {
      key: 'direct',
      label: `Ask ${name} directly`,
      help: 'Their Admin decides; you are told when they do.',
    },
    ...via.map(each => ({
      key: `via:${each.facilityId}`,
      route: 'via_referrer',
      viaFacilityId: each.facilityId,
      label: `Ask through ${each.name} (who referred the patient to you)`,
      help: each.canReshare
        ? `${each.name} may share these records with you directly — usually faster.`
        : `${each.name} passes your request on to ${name}, with their endorsement.`,
    })),
    {
      key: 'break_glass',
      label: 'Emergency access (break-glass)',
      help: 'Immediate access for 72 hours, without sensitive information. Give the emergency reason; it is logged and the facility is told.',
      emergency: true,
    },
  ];
}

interface RecordsRequest {
  patientId: string;
  location: RecordLocation;
  routeKey: string;
  preset?: string;
  reason?: string;
  referralId?: string;
  bodyMaps?: boolean;
}

export function buildRecordsRequest(request: RecordsRequest): Fields {
  const { patientId, location, routeKey, preset, reason = '', referralId, bodyMaps = false } = request;
  const routes = recordsRequestRoutes(location);
  const chosen = routes.find(each => each.key === routeKey) ?? routes[0]!;
  return {
    patientId,
    sourceFacilityId: location.facilityId,
    route: chosen.route ?? chosen.key,
    ...(chosen.viaFacilityId && { viaFacilityId: chosen.viaFacilityId }),
    ...(!chosen.emergency &&
      preset && { requestedScope: { preset, ...(bodyMaps && { sections: ['body_maps'] }) } }),
    ...(reason.trim() && { reason: reason.trim() }),
    ...(referralId && { referralId }),
  };
}

/** How a request was or is being decided; empty where it simply waits for its owner. */
export function sharingDecisionLabel(request: DataSharingRequest | null | undefined): string {
  if (!request) return '';
  const { route, stage, myRole, viaDecision } = request;
  if (route === 'break_glass') return 'Emergency break-glass';
  if (request.decidedByName === 'Patient' || request.patientApprovedAt) return 'Released by the patient';
  if (route === 'via_referrer') {
    if (stage === 'at_via')
      return myRole === 'via'
        ? 'Asked through you (you referred the patient)'
        : 'With the referring facility';
    if (viaDecision === 'reshared') return 'Re-shared by the referring facility';
    if (viaDecision === 'relayed') return 'Forwarded by the referring facility';
  }
  return route === 'referral' ? 'Shared with a referral' : '';
}

export const scopeHasBodyMaps = (scope: HistoryScopePayload | null | undefined): boolean =>
  scope?.sections?.includes('body_maps') ?? false;

/** What an approval grants; nothing where all is granted as it was asked for. */
export function approvalScope(
  requested: HistoryScopePayload | undefined,
  preset: string,
  keepsBodyMaps: boolean,
): HistoryScopePayload | undefined {
  if (!scopeHasBodyMaps(requested)) return preset ? { preset } : undefined;
  const start = preset ? { preset } : requested!;
  const own = start.preset === 'custom' ? (requested?.sections ?? []) : [];
  const sections = own.filter(section => section !== 'body_maps');
  return { ...start, sections: keepsBodyMaps ? [...sections, 'body_maps'] : sections };
}

/** Whoever approves may share less than was asked for, never more. */
export function narrowingPresetOptions(requested: string | undefined) {
  const rank = PRESET_ORDER[requested ?? ''];
  const narrower =
    rank === undefined
      ? ['minimum']
      : Object.keys(PRESET_ORDER).filter(preset => PRESET_ORDER[preset]! < rank);
  return [{ value: '', label: 'As requested' }, ...narrower.map(value => ({ value, label: capital(value) }))];
}
