/*
 * Lays out one audit event as a list of facts, a table of changed fields and the facts of its
 * session. Whether the event has a patient decides the first fact and where the ID is looked for.
 * The rules that read the event live in the imported helpers; here their answers are only
 * arranged.
 */
import { asText, firstOf } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { inWords } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { FactList } from '#ui/page/FactList';
import { PatientCell } from '#ui/people/PatientCell';
import type { AuditEvent } from '../services/activityLogService';
import { auditChangeRows, auditChangesCard } from './auditChanges';
import { auditPatient, auditResource, auditSession, shortId } from './auditRules';
import { EVENT_TYPES } from './auditWords';

function Changes({ event }: { event: AuditEvent }) {
  // Without rows the whole section is left out, heading included, so an event that changed nothing
  // shows no empty table.
  const rows = auditChangeRows(event);
  if (rows.length === 0) return null;
  // These two switch whole columns, so col, th and td must test the same one or the cells slip
  // sideways. The field column takes 34% beside two value columns and 40% beside one.
  const { title, before, after } = auditChangesCard(event);
  return (
    <section>
      <h3>{title}</h3>
      <table className="au-changes">
        <colgroup>
          <col style={{ width: before && after ? '34%' : '40%' }} />
          {before && <col />}
          {after && <col />}
        </colgroup>
        <thead>
          <tr>
            <th>Field</th>
            {before && <th>Before</th>}
            {after && <th>After</th>}
          </tr>
        </thead>
        <tbody>
          {rows.map((row, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a field may be named twice, and rows never move
            <tr key={at}>
              <th>{row.field}</th>
              {before && <td data-mark={row.mark === 'deleted' || undefined}>{row.before}</td>}
              {after && <td data-mark={row.mark}>{row.after}</td>}
            </tr>
          ))}
        </tbody>
      </table>
    </section>
  );
}

/** All that the trail knows of one event. */
export function AuditEventDetails({ event }: { event: AuditEvent }) {
  // An event without a patient shows its resource instead.
  const patient = auditPatient(event);
  // Lower case is needed for the lookup in EVENT_TYPES. The module is the last candidate, and a
  // word that EVENT_TYPES lacks yields false instead of a badge.
  const type = asText(firstOf(event.type, event.encounterType, event.module)).toLowerCase();
  // For a patient the veltoId is offered first, then resourceId, then patientId. An empty result
  // skips shortId.
  const id = patient
    ? asText(firstOf(patient.veltoId, event.resourceId, event.patientId))
    : asText(event.resourceId);
  return (
    <>
      <FactList
        facts={[
          patient
            ? ['Patient Name', <PatientCell key="patient" patient={patient} />, true]
            : ['Resource', auditResource(event), true],
          ['ID', id && shortId(id)],
          ['Type', EVENT_TYPES.has(type) && <EVENT_TYPES.Badge of={type} />],
          ['Time Stamp', formatDateTime(asText(firstOf(event.createdAt, event.timestamp)))],
          ['Part of the system', inWords(event.module)],
          ['Reason', event.reason, true],
          ['Flagged', event.flagged && <Tag color="critical">{event.flagReason || 'Flagged'}</Tag>],
        ]}
      />
      <Changes event={event} />
      <section>
        <h3>Session &amp; Device Info</h3>
        <FactList facts={auditSession(event)} />
      </section>
    </>
  );
}
