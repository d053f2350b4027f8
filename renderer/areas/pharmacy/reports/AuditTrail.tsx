/*
 * Shows the audit events of the pharmacy as a register with a side panel for the details. Each
 * page of events is turned into rows on loading; a row carries the summary for the columns and the
 * raw event for the panel. Register and panel identify rows by the same key, which is how the open
 * row is found and marked.
 */
import { asNumber, asText, type Fields, firstOf, idOf } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { FactList } from '#ui/page/FactList';
import { SidePanel, useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { twoLines } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { useRegister } from '#ui/table/useRegister';
import { type AuditSummary, readableTitle, summariseAuditEvent } from '../safety/safetyItems';
import { pharmacyService } from '../services/pharmacyService';

interface AuditRow extends AuditSummary {
  /**
   * The event's own id, or a substitute built in `rowOf`.
   */
  key: string;
  /**
   * Kept because the panel shows fields, such as batch and dispensing number, that it reads from
   * the event itself.
   */
  raw: Fields;
}

/**
 * Tried from the top, and the first match decides. The patterns are in lower case and heed case; a
 * type that fits neither gets the neutral colour.
 */
const COLORS: readonly [means: RegExp, color: string][] = [
  [/override/, 'critical'],
  [/acknowledg/, 'warning'],
];

const aroundOf = ({ patient, actor }: AuditRow) =>
  [patient && `Patient: ${patient}`, actor && `By: ${actor}`].filter(Boolean).join(' · ');

/**
 * Without an id the key is joined from type, order, time and `at`, the position within the loaded
 * page, so two otherwise equal events of one page still get different keys.
 */
const rowOf = (event: Fields, at: number): AuditRow => ({
  ...summariseAuditEvent(event),
  key:
    idOf(event) ||
    [event.eventType, event.orderId, firstOf(event.timestamp, event.time), at].map(asText).join('-'),
  raw: event,
});

const columns: Column<AuditRow>[] = [
  {
    id: 'type',
    title: 'Event',
    value: row => row.type,
    cell: row => (
      <Tag color={COLORS.find(([means]) => means.test(row.type))?.[1] ?? 'neutral'}>
        {readableTitle(row.type)}
      </Tag>
    ),
    width: 160,
  },
  {
    id: 'headline',
    title: 'What',
    // Puts into one line of plain text what the cell spreads over two; empty parts leave no stray
    // separator.
    value: row => [row.headline, aroundOf(row)].filter(Boolean).join(' · '),
    cell: twoLines(row => row.headline, aroundOf),
  },
  { id: 'when', title: 'When', value: row => row.when, width: 170 },
];

/**
 * Facts that the event lacks come out as empty texts, so the list has the same entries for every
 * type. For a dispense, the alert detail and the reason are left empty on purpose, and for a count
 * the last entry is headed 'Notes'.
 */
function detailsOf({ raw, type, when, patient, actor }: AuditRow): [string, string][] {
  const isDispense = type === 'dispense';
  // Tested against undefined further down, so a quantity of 0 still shows; the trim removes the
  // blank that a missing unit would leave.
  const quantity = asNumber(raw.quantity);
  return [
    ['Event', asText(raw.eventLabel) || readableTitle(type)],
    ['When', when],
    ['Patient', patient],
    [isDispense ? 'Dispensed by' : 'By', actor],
    ['Prescription', asText(raw.orderNumber)],
    ['Medicine', asText(raw.drugName)],
    ['Quantity', quantity === undefined ? '' : `${quantity} ${asText(raw.unit)}`.trim()],
    ['Batch', asText(raw.batchNumber)],
    ['Dispensing no.', asText(raw.dispensingNumber)],
    ['Alert', readableTitle(raw.alertType)],
    ['Alert detail', isDispense ? '' : asText(raw.description)],
    [type === 'count' ? 'Notes' : 'Reason', isDispense ? '' : asText(raw.detail)],
  ];
}

/** What was dispensed, overridden and taken note of, the newest first. */
export function AuditTrail() {
  const register = useRegister({
    load: async (query, signal) => {
      const page = await pharmacyService.getReportsAuditTrail(query, signal);
      // Swaps only the rows and passes on whatever else the page holds. `map` supplies the index
      // that `rowOf` may need for its key.
      return { ...page, rows: page.rows.map(rowOf) };
    },
    ordered: true,
    rowKey: row => row.key,
  });
  // Must use the same key as the register above, or the open row and the marked one could differ.
  const panel = useSidePanel(register, row => row.key);
  // The panel is keyed by the open row, so choosing another row mounts a fresh panel instead of
  // reusing the old one's state.
  const { open } = panel;
  return (
    <WithSidePanel
      panel={
        open && (
          <SidePanel key={open.key} title={open.headline} onClose={panel.close}>
            <FactList facts={detailsOf(open)} />
          </SidePanel>
        )
      }
    >
      <Register
        of={register}
        label="Audit trail"
        columns={columns}
        people
        onOpen={panel.show}
        openLabel=""
        openKey={open?.key}
        exportAs="pharmacy-audit-trail"
        empty="Nothing has happened yet"
      />
    </WithSidePanel>
  );
}
