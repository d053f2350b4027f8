import type { AuditEvent } from '#areas/facility/services/activityLogService';
import { asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';

/** Ways in which a nurse reaches a patient who is not hers. */
export const REACH_KINDS = { take_over: 'Took over care', break_glass: 'Emergency access' } as const;
export type ReachKind = keyof typeof REACH_KINDS;

export interface ReachEntry {
  _id: string;
  kind: string;
  patientId: string;
  name: string;
  mrn: string;
  reason: string;
  when: string;
}

function metadataOf({ metadata }: AuditEvent): Fields {
  if (typeof metadata !== 'string') return metadata ?? {};
  try {
    const read: unknown = JSON.parse(metadata);
    return isRecord(read) ? read : {};
  } catch {
    return {};
  }
}

/** An event of the audit trail as a reach; nothing for one that is none, such as a doctor joining a care team. */
export function toReachEntry(event: AuditEvent): ReachEntry | undefined {
  const about = metadataOf(event);
  const isBreakglass = asText(event.action).toLowerCase() === 'breakglass_view';
  const kind = asText(about.nurseReachAction) || (isBreakglass ? 'break_glass' : '');
  if (!kind) return undefined;
  const when = asText(firstOf(event.createdAt, event.timestamp));
  return {
    _id: idOf(event) || `${asText(event.resourceId)}-${when}`,
    kind,
    patientId: asText(firstOf(about.patientId, event.resourceId)),
    name: asText(firstOf(about.patientName, event.patientName, event.resourceName)),
    mrn: asText(about.patientMrn),
    reason: asText(event.reason).trim(),
    when,
  };
}

const timeOf = ({ when }: ReachEntry) => parseMoment(when)?.getTime() ?? 0;

/** Each reach once, newest first: one that was noted twice in a second keeps its reason. */
export function reachesOf(events: readonly AuditEvent[]): ReachEntry[] {
  const found = new Map<string, ReachEntry>();
  for (const event of events) {
    const entry = toReachEntry(event);
    if (!entry) continue;
    const key = `${entry.kind} ${entry.patientId || entry.name} ${entry.when.slice(0, 19)}`;
    const known = found.get(key);
    if (!known || (!known.reason && entry.reason)) found.set(key, entry);
  }
  return [...found.values()].sort((a, b) => timeOf(b) - timeOf(a));
}
