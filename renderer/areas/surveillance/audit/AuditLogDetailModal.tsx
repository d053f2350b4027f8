/*
 * Shows one audit log entry in a dialog, or nothing while none is picked. The entry's fields go
 * through chains of fallbacks, so the highlighted head and the people block still say something
 * when little was recorded. Part frames a titled section and Lines fills it with pairs of label
 * and value. The payload is split into pairs once and shown in two ways: under its raw keys in a
 * section, and under readable keys behind a button that opens and closes.
 */
import { Button, Table } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import { formatDateTime } from '#core/kit/dates';
import { capital } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { Dialog } from '#ui/dialogs/Dialog';
import type { SurveillanceAuditLog } from '../services/surveillanceAuditLog';
import { auditActor, classifyAuditAction, payloadText, readableKey } from './auditRules';
import './audit.css';

const NONE = 'N/A';

/**
 * The label doubles as the React key, so the labels of one call must differ. Any falsy value turns
 * into N/A: an empty text, but also a plain 0, so a number that may be 0 has to come in as text.
 */
function Lines({ rows }: { rows: readonly (readonly [label: string, value: ReactNode])[] }) {
  return (
    <dl className="sa-facts">
      {rows.map(([label, value]) => (
        <div key={label}>
          <dt>{label}</dt>
          <dd>{value || NONE}</dd>
        </div>
      ))}
    </dl>
  );
}

const Part = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="sa-part">
    <h3>{title}</h3>
    {children}
  </section>
);

/** Everything that was recorded about one act. */
export function AuditLogDetailModal({
  item,
  onClose,
}: {
  item: SurveillanceAuditLog | undefined;
  onClose: () => void;
}) {
  // Belongs to one entry: the page gives this dialog the entry's _id as its key, so another entry
  // starts with the readable payload closed. The hook stands before the early return because React
  // needs the same hooks on every render, with or without an item.
  const [isExpanded, setIsExpanded] = useState(false);
  if (!item) return null;
  // payloadJson must be an object, as Object.entries throws on null and undefined. An empty one
  // hides both the Payload section and the View button.
  const payload = Object.entries(item.payloadJson);
  // Only createdAt is formatted; the timestamp that stands in for it is shown as it came.
  const at = item.createdAt ? formatDateTime(item.createdAt) : item.timestamp;
  const actor = auditActor(item);
  // The match is exact: 'Success' gets the tag, while 'success' or another status stays plain
  // text, and a missing one ends as N/A in Lines.
  const status =
    item.actionStatus === 'Success' ? <Tag color="good">{item.actionStatus}</Tag> : item.actionStatus;
  // A resource id is cut to its first 8 characters, so '64f1c2ab9d3e' reads '64f1c2ab'. The
  // patient id, used when there is no resource id, is shown whole.
  const number = item.resourceId ? item.resourceId.slice(0, 8) : item.patientId;
  return (
    <Dialog
      title="Audit Log Details"
      size={680}
      onClose={onClose}
      foot={
        <>
          <Button variant="default" onClick={onClose}>
            Close
          </Button>
          <Button onClick={onClose}>Done</Button>
        </>
      }
    >
      <div className="sa-highlight">
        <b>{item.facilityName || item.payloadEmail || item.resourceType || NONE}</b>
        <span>{item.action || 'Activity Record'}</span>
      </div>
      <div className="sa-people">
        <div>
          <small>{item.doctorName ? 'Doctor Name' : 'Performed By'}</small>
          <b>{item.doctorName || actor || NONE}</b>
        </div>
        <div>
          <small>{item.patientName ? 'Patient Name' : 'Resource'}</small>
          <b>{item.patientName || item.resourceType || NONE}</b>
          <span>ID {number || NONE}</span>
          <Tag>{capital(item.visitType || item.facilityType || item.resourceType || NONE)}</Tag>
        </div>
        <div>
          <small>Time Stamp</small>
          <b>{at || NONE}</b>
        </div>
      </div>
      <Part title="Action Details">
        <Lines
          rows={[
            ['Action :', item.action],
            ['Resource Type :', item.resourceType],
            ['Module :', item.module],
            ['Action Type :', classifyAuditAction(item)],
            ['Status :', status],
            ['Timestamp :', at],
          ]}
        />
      </Part>
      {payload.length > 0 && (
        <Part title="Payload">
          <Lines rows={payload.map(([key, value]) => [`${key} :`, payloadText(value, false)])} />
        </Part>
      )}
      <Part title="Meta Data">
        <Lines
          rows={[
            ['IP Address :', item.ipAddress],
            ['Device :', item.device],
            ['Session Id :', item.sessionId || item.payloadSessionId],
            ['Location :', item.location],
            ['Performed By :', actor],
          ]}
        />
      </Part>
      <Part title="Changes">
        <Table>
          <Table.Thead>
            <Table.Tr>
              <Table.Th>Field</Table.Th>
              <Table.Th>Old Value</Table.Th>
              <Table.Th>New Value</Table.Th>
            </Table.Tr>
          </Table.Thead>
          <Table.Tbody>
            {item.changes.map(({ field, oldValue, newValue }) => (
              <Table.Tr key={field}>
                <Table.Td>{field || NONE}</Table.Td>
                <Table.Td>{oldValue || '-'}</Table.Td>
                <Table.Td className="sa-new">{newValue || NONE}</Table.Td>
              </Table.Tr>
            ))}
            {item.changes.length === 0 && (
              <Table.Tr>
                <Table.Td colSpan={3}>No changes recorded</Table.Td>
              </Table.Tr>
            )}
          </Table.Tbody>
        </Table>
      </Part>
      {payload.length > 0 && (
        <>
          <Button
            variant="subtle"
            size="compact-sm"
            aria-expanded={isExpanded}
            onClick={() => setIsExpanded(!isExpanded)}
          >
            {isExpanded ? 'Hide' : 'View'}
          </Button>
          {isExpanded && (
            <Lines rows={payload.map(([key, value]) => [readableKey(key), payloadText(value, true)])} />
          )}
        </>
      )}
    </Dialog>
  );
}
