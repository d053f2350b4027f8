/*
 * Shows one page of an audit list that is handed over whole, with a line saying which entries are
 * in view. The entries are cut here, but the page number belongs to the caller: the page steps
 * only report the wanted page, and the list moves when the new number comes back as a prop.
 */
import { Group, Text } from '@mantine/core';
import { counted } from '#core/display/counts';
import { formatDateTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { Dialog } from '#ui/dialogs/Dialog';
import { PageSteps } from '#ui/table/PageSteps';
import { type AuditEntry, auditTitle, auditTone, describeAuditEntry } from '../worklistRules';
import '../../shared/imaging/imaging.css';

const SIZE = 20;

interface RadiologyAuditLogModalProps {
  /** The newest first. */
  entries: readonly AuditEntry[];
  /**
   * Counts from 1, not from 0.
   */
  page: number;
  onPageChange: (page: number) => void;
  onClose: () => void;
}

/** What happened in the department lately, page by page. */
export function RadiologyAuditLogModal({
  entries,
  page,
  onPageChange,
  onClose,
}: RadiologyAuditLogModalProps) {
  const count = entries.length;
  // 41 entries make three pages; an empty list still makes one, so page 1 exists.
  const pages = Math.max(1, Math.ceil(count / SIZE));
  // With 41 entries, page 3 starts at index 40 and the footer reads "Showing 41 to 41 of 41". An
  // empty list reads "0 to 0 of 0".
  const start = (page - 1) * SIZE;
  const shown = entries.slice(start, start + SIZE);
  return (
    <Dialog
      title="Audit Log"
      sub={`${counted(count, 'activity', 'activities')} in the last 30 days`}
      size={720}
      onClose={onClose}
      foot={
        <>
          <Text size="sm" c="dimmed" mr="auto" role="status">
            Showing {count === 0 ? 0 : start + 1} to {Math.min(start + SIZE, count)} of {count}
          </Text>
          <Group gap={4}>
            <PageSteps page={page} pages={pages} onPage={onPageChange} />
          </Group>
        </>
      }
    >
      {shown.length === 0 && <Text size="sm">No activity to show.</Text>}
      <ul className="im-audit">
        {shown.map(entry => (
          <Entry key={entry.id} entry={entry} />
        ))}
      </ul>
    </Dialog>
  );
}

function Entry({ entry }: { entry: AuditEntry }) {
  const { type, origin, at, patientName, requestNumber } = entry;
  // A missing name or number drops out here, so the separator stands only between two parts that
  // exist; with neither, the small line is not drawn.
  const about = [
    patientName && `Patient: ${patientName}`,
    requestNumber && `Request: ${requestNumber}`,
  ].filter(Boolean);
  return (
    <li>
      <i aria-hidden="true" style={{ background: `var(--mantine-color-${auditTone(type)}-6)` }} />
      <div>
        <b>{auditTitle(type)}</b>{' '}
        <Tag color={origin === 'referred' ? 'cyan' : 'gray'}>
          {origin === 'referred' ? 'Referred' : 'In-house'}
        </Tag>
        <div>{describeAuditEntry(entry)}</div>
        {about.length > 0 && <small>{about.join(' · ')}</small>}
      </div>
      <time dateTime={at}>{formatDateTime(at, 'short', '--')}</time>
    </li>
  );
}
