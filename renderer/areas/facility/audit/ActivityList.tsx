/*
 * Shows the audit events in a register with filters above it and one opened event in a side panel.
 * The state lives in a hook that the page calls and hands back to the list, so export, print and
 * the flagged count work from the same filters as the rows. Each load turns filters and search
 * text into a query and asks the service for one page of 50. The two person filters search on the
 * server and store the id and the name of the choice together; the name is what the picker and the
 * printed words show.
 */
import { Button, Select } from '@mantine/core';
import { useState } from 'react';
import { asText, type Fields, firstOf, idOf } from '#core/kit/answers';
import { formatDateTime, formatDay, formatTime, parseMoment } from '#core/kit/dates';
import { inWords } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { PeriodPicker } from '#ui/inputs/PeriodPicker';
import { RecordSearch } from '#ui/inputs/RecordSearch';
import { SidePanel, useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { PersonCell } from '#ui/people/PersonCell';
import { StoredPersonCell } from '#ui/people/StoredPersonCell';
import { CellLines } from '#ui/table/CellLines';
import { twoLines } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { useRegister } from '#ui/table/useRegister';
import { type AuditEvent, activityLogService } from '../services/activityLogService';
import { AuditEventDetails } from './AuditEventDetails';
import {
  ACTION_COLORS,
  AUDIT_PERIODS,
  type AuditFilter,
  auditAction,
  auditActorName,
  auditSubject,
  buildAuditFilters,
  describeAuditAction,
  FIRST_FILTER,
} from './auditRules';
import { ACTIONS, EVENT_TYPES, MODULES } from './auditWords';

/**
 * Sorting value, both cell lines and the panel's subtitle read the time through here, so they
 * agree on which field counts: createdAt is offered before timestamp.
 */
const timeOf = (event: AuditEvent) => asText(firstOf(event.createdAt, event.timestamp));
const roleOf = ({ user }: AuditEvent) => inWords(firstOf(user?.role, user?.title));

/** Events that screens have noted themselves may name no resource. */
function titleOf(event: AuditEvent): string {
  // A sentence of '--' means that none could be made. The title then falls back to the action's
  // label, and an empty label ends as 'Event'.
  const sentence = describeAuditAction(event);
  return sentence === '--' ? auditAction(event).label || 'Event' : sentence;
}

const columns: Column<AuditEvent>[] = [
  {
    id: 'createdAt',
    title: 'When',
    // The value is a parsed moment while the cell shows text, time above day. Using the shown text
    // as the value would lose the day, since formatTime gives the first line alone.
    value: event => parseMoment(timeOf(event)),
    cell: twoLines(
      event => formatTime(timeOf(event)),
      event => formatDay(timeOf(event)),
    ),
    width: 92,
  },
  {
    id: 'who',
    title: 'Who',
    value: auditActorName,
    cell: twoLines(auditActorName, roleOf),
  },
  {
    id: 'action',
    title: 'Action',
    value: event => auditAction(event).label,
    cell: event => {
      // The kind picks the colour and the label is the text. A flag is added beside the tag and
      // does not replace it; without a flagReason it reads 'Flagged'.
      const { label, kind } = auditAction(event);
      return (
        <span className="au-action">
          <Tag color={ACTION_COLORS[kind]}>{label}</Tag>
          {event.flagged && <b>⚑ {event.flagReason || 'Flagged'}</b>}
        </span>
      );
    },
    width: 112,
  },
  {
    id: 'what',
    title: 'What',
    value: event => auditSubject(event).name,
    cell: event => {
      const { name, detail, picture, isPerson } = auditSubject(event);
      // A reason takes the place of the detail instead of joining it: with the reason 'Second
      // opinion' and the detail 'Ward 3', only 'Second opinion' is shown. The full event is in the
      // side panel.
      const more = event.reason || detail;
      if (isPerson) return <StoredPersonCell name={name} detail={more} picture={picture} />;
      return (
        <CellLines>
          {name}
          {more && <small>{more}</small>}
        </CellLines>
      );
    },
  },
];

/**
 * The common shape of staff and patients in the pickers, so that one filter component can serve
 * both.
 */
interface Named {
  id: string;
  name: string;
  detail: string;
}

/**
 * Brings a found row into that shape. Two empty name halves leave a single space, which trim turns
 * into '', so || goes on to name, fullName, username and email. With only the last name 'Ode' the
 * result is 'Ode', without a leading space.
 */
const namedOf = (row: Fields): Named => ({
  id: idOf(row) || asText(firstOf(row.userId, row.patientId)),
  name:
    `${asText(row.firstName)} ${asText(row.lastName)}`.trim() ||
    asText(firstOf(row.name, row.fullName, row.username, row.email)),
  detail: asText(firstOf(row.mrn, row.veltoId, row.role && inWords(row.role), row.email)),
});
/**
 * Adapts a service search to the pickers. They call with (text, signal), but the service takes a
 * limit in second place, so the signal must be moved to third; the limit is fixed at 10 hits.
 */
const searched =
  (search: (text: string, limit?: number, signal?: AbortSignal) => Promise<Fields[]>) =>
  async (text: string, signal?: AbortSignal) =>
    (await search(text, 10, signal)).map(namedOf);
/**
 * The service methods are handed over without their object, so they must work without `this`.
 */
const findStaff = searched(activityLogService.searchStaff);
const findPatients = searched(activityLogService.searchPatients);

/**
 * Names are kept beside the ids because an id alone could neither redraw the chosen person nor be
 * read on paper. Whoever sets or clears one must do the same to the other.
 */
interface Filters extends AuditFilter {
  staffName: string;
  patientName: string;
}
/**
 * Serves twice: as the register's starting filters and as the base that load spreads under the
 * given ones, so a filter that is absent there still has a value.
 */
const FIRST: Filters = { ...FIRST_FILTER, staffName: '', patientName: '' };

/** What narrows the list beside its period: on paper nobody sees the filters. */
const chosenInWords = (chosen: Filters, search: string): string =>
  [
    chosen.flagged && 'flagged events',
    ACTIONS.find(({ value }) => value === chosen.action)?.label,
    chosen.module && MODULES.label(chosen.module),
    chosen.type !== 'All' && EVENT_TYPES.label(chosen.type),
    chosen.staffName && `by ${chosen.staffName}`,
    chosen.patientName && `about ${chosen.patientName}`,
    search.trim() && `with “${search.trim()}”`,
  ]
    .filter(Boolean)
    .join(', ');

/** The list's state, which the page's header needs as well: it exports and prints what is shown. */
export function useActivity() {
  // Page, limit and search are taken out of what load receives, and the rest are the filters. The
  // search goes to buildAuditFilters separately, while page and limit are added after it.
  const register = useRegister<AuditEvent, Filters>({
    name: 'audit',
    size: 50,
    ordered: true,
    filters: FIRST,
    // Periods end now: what they mean is worked out at each load.
    load: ({ page, limit, search, ...given }, signal) =>
      activityLogService.getAll(
        { ...buildAuditFilters({ ...FIRST, ...given }, { search }), page, limit },
        signal,
      ),
    changes: ['activity-log'],
  });
  // A function and not a value, so that the period is worked out when somebody exports, prints or
  // counts, not when the screen was last drawn.
  const filters = () => buildAuditFilters(register.filters, { search: register.search });
  // The words for the printed report. With only flagged events, the staff name 'Ana' and the
  // search ' fall ' chosen, they are: flagged events, by Ana, with “fall”. The period is not among
  // them.
  return { register, filters, only: () => chosenInWords(register.filters, register.search) };
}

interface PersonFilterProps {
  what: string;
  placeholder: string;
  /**
   * An empty id means that nobody is chosen.
   */
  chosen: { id: string; name: string };
  search: (text: string, signal?: AbortSignal) => Promise<Named[]>;
  /**
   * Null arrives when the choice is cleared; the callers below then write '' to both id and name.
   */
  onChange: (person: Named | null) => void;
}

/**
 * The filters keep no detail, so the chosen person is rebuilt with an empty one. Without an id the
 * value must be null, or the picker would hold a person with neither id nor name.
 */
const PersonFilter = ({ chosen, ...props }: PersonFilterProps) => (
  <RecordSearch
    {...props}
    w={140}
    itemKey={each => each.id}
    itemName={each => each.name}
    drawItem={each => <PersonCell name={each.name} detail={each.detail} />}
    value={chosen.id ? { ...chosen, detail: '' } : null}
  />
);

/** The events of the facility, the newest first, and the open one beside them. */
export function ActivityList({ of: { register } }: { of: ReturnType<typeof useActivity> }) {
  const { filters, set } = register;
  const panel = useSidePanel(register);
  // Read once, when the list mounts. The filters outlive the list while the other tab is open, so
  // on return a module or visit type still in force opens the extra selects and is not hidden
  // behind the button. Nothing closes them again while the list stays mounted.
  const [hasMore, setMore] = useState(filters.module !== '' || filters.type !== 'All');
  // The panel is keyed by this event's id, so opening another event mounts a fresh panel and
  // carries no state over from the last.
  const event = panel.open;
  return (
    <WithSidePanel
      panel={
        event && (
          <SidePanel
            key={idOf(event)}
            title={titleOf(event)}
            sub={[
              formatDateTime(timeOf(event)),
              [auditActorName(event), roleOf(event)].filter(Boolean).join(', '),
            ].join(' · ')}
            onClose={panel.close}
          >
            <AuditEventDetails event={event} />
          </SidePanel>
        )
      }
    >
      <Register
        of={register}
        label="Events"
        failed="The events could not be loaded."
        columns={columns}
        people
        search="Name, record or reason"
        critical={row => row.flagged === true}
        onOpen={panel.show}
        openLabel=""
        openKey={event && idOf(event)}
        empty="Nothing was done in this period"
      >
        <PeriodPicker presets={AUDIT_PERIODS} value={filters.period} onChange={period => set({ period })} />
        <Select
          aria-label="Action"
          placeholder="All actions"
          w={124}
          clearable
          searchable
          data={ACTIONS}
          {...register.field('action')}
        />
        <PersonFilter
          what="staff"
          placeholder="Any staff"
          search={findStaff}
          chosen={{ id: filters.userId, name: filters.staffName }}
          onChange={person => set({ userId: person?.id ?? '', staffName: person?.name ?? '' })}
        />
        <PersonFilter
          what="patients"
          placeholder="Any patient"
          search={findPatients}
          chosen={{ id: filters.patientId, name: filters.patientName }}
          onChange={person => set({ patientId: person?.id ?? '', patientName: person?.name ?? '' })}
        />
        {hasMore ? (
          <>
            <Select
              aria-label="Part of the system"
              placeholder="Whole system"
              w={160}
              clearable
              searchable
              data={MODULES.options}
              {...register.field('module')}
            />
            <Select
              aria-label="Kind of visit"
              w={120}
              allowDeselect={false}
              data={[{ value: 'All', label: 'All visits' }, ...EVENT_TYPES.options]}
              value={filters.type}
              onChange={type => set({ type: type ?? 'All' })}
            />
          </>
        ) : (
          <Button variant="subtle" px="xs" aria-label="More filters" onClick={() => setMore(true)}>
            More…
          </Button>
        )}
      </Register>
    </WithSidePanel>
  );
}
