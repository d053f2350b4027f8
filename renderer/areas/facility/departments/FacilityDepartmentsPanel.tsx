/*
 * Shows the departments of one facility and lets the platform override them one by one or change a
 * clinic's limit. The view is loaded once per facility; after a save, the service's answer is
 * passed up to the top panel, which then shows it in place of the loaded view. Facilities with a
 * level get the searchable table with its editors, those without get a plain list of what runs.
 * From either, a department's workspace can be opened in a section kept by the top panel.
 */
import { Button, Select, Textarea } from '@mantine/core';
import { useMemo, useState } from 'react';
import { DEPARTMENT_MODULE_STATES } from '#areas/departments/vocabulary';
import {
  type DepartmentCatalogueEntry,
  type FacilityDepartmentsView,
  facilityDepartmentsOf,
  type LevelledFacility,
} from '#core/access/policyRecords';
import { departmentCatalogService, toEndOfDayIso } from '#core/access/policyServices';
import { formatDay, today } from '#core/kit/dates';
import { useBannerAction, useBannerLoad } from '#ui/data/banners';
import { Loaded } from '#ui/data/Loaded';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { DateInput } from '#ui/inputs/DateInput';
import { NumberField } from '#ui/inputs/NumberField';
import { SearchBox } from '#ui/page/Toolbar';
import { Section } from '#ui/shell/sections';
import { CellLines } from '#ui/table/CellLines';
import { badgeColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import { searchRows } from '#ui/table/registerRules';
import type { Column } from '#ui/table/tableRules';
import type { ConsoleViewProps } from '../levels/LevelAuthorityConsole';
import { whenEntered } from '../levels/whenEntered';
import { useWritten } from '../shared/useWritten';
import { DEPARTMENT_CATALOGUE_AVAILABILITY, DEPARTMENT_OVERRIDES } from '../vocabulary';
import { neededReason, runningLine } from './departmentRules';

/**
 * The user is needed only to be passed on to the support section.
 */
interface FacilityDepartmentsPanelProps extends Pick<ConsoleViewProps, 'user' | 'setError' | 'setNotice'> {
  facility: LevelledFacility;
}

/**
 * Tells the user before the click that opening a workspace leaves a trace.
 */
const OPEN_HINT = "Read-only support view; each opening is recorded in the department's access log";

/** What one facility runs, what its level allows, and what the platform has decided for it alone. */
export function FacilityDepartmentsPanel(props: FacilityDepartmentsPanelProps) {
  const { facility, user, setError } = props;
  // The departmentId whose workspace is open. It lives here, above both views, so they share one
  // section.
  const [seen, setSeen] = useState<string>();
  // The facility's id is the load's choice, which ties the loaded view to that facility.
  const loaded = useBannerLoad(setError, {
    choice: [facility._id],
    load: () => departmentCatalogService.facilityDepartments(facility._id),
  });
  // The view from the last save, if there is one, goes before the loaded one in "now ?? found";
  // facilityDepartmentsOf is what turns an answer into a view.
  const [now, written] = useWritten(loaded, facilityDepartmentsOf);
  return (
    <>
      <Loaded from={loaded} failed="Its departments could not be loaded.">
        {found =>
          facility.levelCode ? (
            <Levelled {...props} view={now ?? found} onSaved={written} onOpen={setSeen} />
          ) : (
            <Unlevelled view={now ?? found} onOpen={setSeen} />
          )
        }
      </Loaded>
      {seen && (
        <Section
          of="departmentSupport"
          facilityId={facility._id}
          facilityName={facility.name}
          departmentId={seen}
          user={user}
          onClose={() => setSeen(undefined)}
        />
      )}
    </>
  );
}

interface ViewProps {
  view: FacilityDepartmentsView;
  onOpen: (departmentId: string) => void;
}

/**
 * Shared by the levelled and the plain table. The line with what is missing appears only if
 * blockedByLabels has entries.
 */
const nameColumn: Column<DepartmentCatalogueEntry> = {
  id: 'name',
  title: 'Department',
  value: row => row.name,
  cell: ({ name, blockedByLabels }) => (
    <CellLines>
      <b>{name}</b>
      {blockedByLabels.length > 0 && <small>Needs: {blockedByLabels.join(', ')}</small>}
    </CellLines>
  ),
};
const stateColumn: Column<DepartmentCatalogueEntry> = {
  id: 'state',
  title: 'State',
  value: row => row.state,
  // An empty departmentId marks a catalogue entry that this facility hasn't added, so its state
  // isn't shown as a badge.
  cell: ({ departmentId, state }) =>
    departmentId ? <DEPARTMENT_MODULE_STATES.Badge of={state} /> : 'Not added',
};

const PLAIN = [nameColumn, stateColumn];

/**
 * Needs a row with a departmentId: callers filter or test for it first, since an entry that isn't
 * added has no workspace.
 */
const openWorkspace = ({ departmentId }: DepartmentCatalogueEntry, onOpen: ViewProps['onOpen']) => ({
  label: 'Open workspace',
  hint: OPEN_HINT,
  onClick: () => onOpen(departmentId),
});

function Unlevelled({ view, onOpen }: ViewProps) {
  // Catalogue entries that were never added and departments that are switched off are left out;
  // any other state, such as read-only, stays in the list.
  const running = view.entries.filter(({ departmentId, state }) => departmentId && state !== 'disabled');
  return (
    <div className="la-stack">
      <p>
        This facility has no level, so it can switch on any department itself; overrides and limits apply only
        to levelled facilities.
      </p>
      {running.length > 0 && (
        <DataTable
          label="Departments"
          rows={running}
          columns={PLAIN}
          rowKey={row => row.code}
          people
          next={row => openWorkspace(row, onOpen)}
        />
      )}
    </div>
  );
}

interface LevelledProps extends FacilityDepartmentsPanelProps, ViewProps {
  /**
   * Takes the service's raw answer, and the editors wait for it before they report success.
   */
  onSaved: (answer: unknown) => Promise<void>;
}

/**
 * The line break keeps the end of the name from running into the start of the code, so a search
 * can't match across the two.
 */
const textOf = ({ name, code }: DepartmentCatalogueEntry) => `${name}\n${code}`;

/**
 * Holds what is on screen but no facility data; that comes in through view, so a save shows up
 * here as new props.
 */
function Levelled({ facility, view, onSaved, onOpen, setError, setNotice }: LevelledProps) {
  const [search, setSearch] = useState('');
  // The code of the one row with an open editor. An editor closes itself only while its own row is
  // still the open one, so a save that ends late doesn't shut a row opened since.
  const [openCode, setOpenCode] = useState<string>();
  const [isLimiting, setLimiting] = useState(false);
  const { entries, overrides } = view;
  // Rebuilt only when the overrides change, so typing in the search box keeps the same columns.
  const columns = useMemo<Column<DepartmentCatalogueEntry>[]>(() => {
    // Overrides are a separate list, joined to the entries by templateCode. Undefined means that
    // the platform has decided nothing for this department.
    const overrideOf = ({ code }: DepartmentCatalogueEntry) =>
      overrides.find(({ templateCode }) => templateCode === code);
    return [
      nameColumn,
      badgeColumn('allows', 'Level allows', row => row.availability, DEPARTMENT_CATALOGUE_AVAILABILITY),
      stateColumn,
      {
        id: 'override',
        title: 'Platform override',
        value: row => overrideOf(row)?.override,
        cell: row => {
          const own = overrideOf(row);
          // A dash tells "no override" apart from an override that has no end or reason.
          if (!own) return '—';
          return (
            <CellLines>
              {DEPARTMENT_OVERRIDES.label(own.override)}
              {own.expiresAt && <small>until {formatDay(own.expiresAt)}</small>}
              {own.reason && <small>{own.reason}</small>}
            </CellLines>
          );
        },
      },
    ];
  }, [overrides]);
  // An entry counts as the facility's own if it was added or has an override. One with an empty
  // departmentId but a forced setting is therefore still shown.
  const isOwn = ({ code, departmentId }: DepartmentCatalogueEntry) =>
    departmentId !== '' || overrides.some(({ templateCode }) => templateCode === code);
  // A search goes through the whole catalogue, which is how a department not yet added can be
  // found and overridden. A blank box, or one with only spaces, falls back to the facility's own
  // entries.
  const shown = search.trim() ? searchRows(entries, search, textOf) : entries.filter(isOwn);
  return (
    <div className="la-stack">
      <div className="la-now">
        <span>{runningLine(view)}</span>
        {facility.organizationType === 'clinic' && !isLimiting && (
          <Button size="xs" variant="default" onClick={() => setLimiting(true)}>
            Change limit
          </Button>
        )}
      </div>
      {isLimiting && (
        <LimitEditor
          facility={facility}
          view={view}
          onSaved={onSaved}
          setError={setError}
          setNotice={setNotice}
          onClose={() => setLimiting(false)}
        />
      )}
      <SearchBox
        value={search}
        onChange={setSearch}
        placeholder="Search all departments (shows only this facility's departments and overrides otherwise)"
        width={560}
      />
      <DataTable
        label="Departments"
        rows={shown}
        columns={columns}
        rowKey={row => row.code}
        people
        openKey={openCode}
        next={row => ({
          label: 'Override…',
          // Pressing the button again on the open row closes it; on another row it moves the
          // editor there.
          onClick: () => setOpenCode(open => (open === row.code ? undefined : row.code)),
        })}
        actions={row => [row.departmentId !== '' && openWorkspace(row, onOpen)]}
        below={row =>
          row.code === openCode && (
            <OverrideEditor
              key={row.code}
              entry={row}
              facility={facility}
              view={view}
              onSaved={onSaved}
              setError={setError}
              setNotice={setNotice}
              onClose={() => setOpenCode(open => (open === row.code ? undefined : open))}
            />
          )
        }
        empty="No departments match."
      />
    </div>
  );
}

type EditorProps = Pick<LevelledProps, 'facility' | 'view' | 'onSaved' | 'setError' | 'setNotice'> & {
  onClose: () => void;
};

/**
 * Offered for clinics only, through the Change limit button.
 */
function LimitEditor({ facility, view, onSaved, onClose, setError, setNotice }: EditorProps) {
  // An empty field means the default. It starts from the facility's own limit, so a default limit
  // isn't mistaken for one set here.
  const [limit, setLimit] = useState<number | ''>(view.ownLimit ?? '');
  const [reason, setReason] = useState('');
  // Only the reason marks the form as unsaved; a changed number alone doesn't, and a reason is
  // asked for in any case.
  const guard = useUnsaved(reason !== '');
  const save = useBannerAction(
    { setError, setNotice },
    async () => {
      // Comes first, so that a reason it rejects stops the save before the service is called.
      const why = neededReason(reason);
      // The service takes null for "no limit of its own". An empty field sends null and the
      // message says "the default"; 12 sends 12 and says 12.
      const wanted = limit === '' ? null : limit;
      // The answer goes straight to the top panel, so the running line and the table follow
      // without another load.
      await onSaved(await departmentCatalogService.setMaxDepartments(facility._id, wanted, why));
      return `${facility.name}: department limit set to ${wanted ?? 'the default'}.`;
    },
    {
      onDone: () => {
        // The guard is told first that the text is saved, then the form closes, so the reason no
        // longer counts as unsaved input by then.
        guard.saved();
        onClose();
      },
    },
  );
  return (
    <div className="la-row">
      <NumberField
        label="Department limit"
        placeholder="Default"
        min={1}
        max={50}
        decimals={0}
        w={140}
        value={limit}
        onChange={setLimit}
      />
      <Textarea
        label="Reason"
        className="la-wide"
        placeholder="Reason (recorded in the audit log)"
        rows={1}
        value={reason}
        onChange={event => setReason(event.currentTarget.value)}
      />
      <Button loading={save.busy} onClick={whenEntered(save.run)}>
        Save limit
      </Button>
      <Button variant="default" disabled={save.busy} onClick={() => guard.leave(onClose)}>
        Cancel
      </Button>
    </div>
  );
}

/**
 * Sets, changes or removes one override. Keyed by code where it is used, so its starting values
 * always belong to its own row.
 */
function OverrideEditor(props: EditorProps & { entry: DepartmentCatalogueEntry }) {
  const { facility, entry, view, onSaved, onClose, setError, setNotice } = props;
  const now = view.overrides.find(({ templateCode }) => templateCode === entry.code);
  // Starts from the override in force; '' stands for none, both in the Select and in the save
  // below.
  const [chosen, setChosen] = useState(now?.override ?? '');
  // Left blank even if the present override has an end, because applying sends the end anew. The
  // note further down warns that a blank day removes it.
  const [day, setDay] = useState('');
  const [reason, setReason] = useState('');
  const guard = useUnsaved(reason !== '' || day !== '');
  // Counts may be absent. Without the zeros, undefined + 2 would be NaN, NaN > 0 is false, and the
  // note about patients would not appear.
  const { futureAppointments = 0, openAdmissions = 0 } = entry;
  // One future appointment or one open admission is enough: 0 + 1 is above 0.
  const isNeeded = futureAppointments + openAdmissions > 0;
  // The two overrides that take a department away; only they call for the note that it becomes
  // read-only while patients depend on it.
  const isOff = ['force_disable', 'lock_off'].includes(chosen);
  const save = useBannerAction(
    { setError, setNotice },
    async () => {
      const why = neededReason(reason);
      // No override is sent as null, which removes the present one. The day counts only together
      // with an override: if one is picked and the override is then cleared, the day's field is
      // hidden and its value isn't sent.
      const answer = await departmentCatalogService.setOverride(facility._id, entry.code, {
        override: chosen || null,
        reason: why,
        expiresAt: chosen && day ? toEndOfDayIso(day) : undefined,
      });
      // Awaited before the message is returned, so a failure while taking in the answer isn't
      // reported as success.
      await onSaved(answer);
      return chosen
        ? `${facility.name}: ${entry.name} set to ${DEPARTMENT_OVERRIDES.label(chosen).toLowerCase()}.`
        : `${facility.name}: ${entry.name} override removed.`;
    },
    {
      // Runs after a successful save only; a failed one leaves the form open with what was typed.
      onDone: () => {
        guard.saved();
        onClose();
      },
    },
  );
  return (
    <div className="la-stack">
      <div className="la-row">
        <Select
          label="Override"
          w={220}
          data={[{ value: '', label: 'No override' }, ...DEPARTMENT_OVERRIDES.options]}
          allowDeselect={false}
          value={chosen}
          onChange={value => setChosen(value ?? '')}
        />
        {chosen && (
          <DateInput
            label="Until (optional)"
            min={today()}
            max=""
            w={170}
            value={day}
            onChange={event => setDay(event.target.value)}
          />
        )}
        <Textarea
          label="Reason"
          className="la-wide"
          placeholder="Reason (recorded and sent to the facility)"
          rows={1}
          value={reason}
          onChange={event => setReason(event.currentTarget.value)}
        />
      </div>
      {now?.expiresAt && chosen && !day && (
        <p role="note" className="la-wrong">
          It ends on {formatDay(now.expiresAt)} now. Applied without a day, it has no end any more.
        </p>
      )}
      {isOff && isNeeded && (
        <p role="note">
          Patients still depend on this department, so it will become read-only rather than off.
        </p>
      )}
      <div className="la-buttons">
        <Button loading={save.busy} onClick={whenEntered(save.run)}>
          Apply
        </Button>
        <Button variant="default" disabled={save.busy} onClick={() => guard.leave(onClose)}>
          Cancel
        </Button>
      </div>
    </div>
  );
}
