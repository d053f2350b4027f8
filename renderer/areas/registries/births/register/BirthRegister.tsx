/*
 * Shows the births of the hospital as a table that can be searched, narrowed and exported, for the
 * desk that is given. The state lives in useRegister: its filters go with each query to
 * loadRegister, and what comes back gives the rows and the counts on the tabs. The tabs and the
 * popover with further filters both write into those same filters through register.set. The table
 * and the exported file have separate column lists, so a column added to one doesn't turn up in
 * the other.
 */
import { Button, Popover, Select, SimpleGrid } from '@mantine/core';
import { IconFilter } from '@tabler/icons-react';
import { formatWeight } from '#core/display/measures';
import { statusOf } from '#core/http/ApiError';
import { byHospitalClock, formatDateTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { DateInput } from '#ui/inputs/DateInput';
import { NumberField } from '#ui/inputs/NumberField';
import { ViewTabs } from '#ui/page/ViewTabs';
import { CellLines } from '#ui/table/CellLines';
import { momentColumn } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { RowAction } from '#ui/table/RowMenu';
import type { Column } from '#ui/table/tableRules';
import { useRegister } from '#ui/table/useRegister';
import type { Birth } from '../../services/birth';
import type { BirthScope } from '../../services/birthRights';
import { BIRTH_PAGE_SIZE } from '../../services/birthRules';
import { BIRTH_LIST_PERIODS, DELIVERY_MODE_FILTER_OPTIONS, DELIVERY_MODES, SEXES } from '../../vocabulary';
import { BabyCell } from '../BabyCell';
import type { BirthDesk } from '../birthDesks';
import {
  ALL_BIRTHS,
  apgarText,
  type BirthFilters,
  conditionOf,
  loadRegister,
  needsReassessment,
} from './registerRules';

/**
 * Looked up by what conditionOf returns. It has no entry for "stable": Condition then goes by the
 * raw status, and the exported file leaves the cell empty.
 */
const CONDITIONS: Readonly<Record<string, [label: string, color: string]>> = {
  nicu: ['NICU', 'info'],
  stillbirth: ['Stillbirth', 'neutral'],
  observation: ['Observation', 'info'],
  discharged: ['Discharged', 'neutral'],
};

function Condition({ of }: { of: Birth }) {
  // Comes first because conditionOf doesn't look at childHasDied: a child that died in the newborn
  // unit would else show as "NICU".
  if (of.childHasDied) return <Tag color="neutral">Deceased</Tag>;
  // The empty list lets the unpacking pass where there is no entry. conditionOf answers "stable"
  // for any other status too, even an empty one, so a missing label doesn't yet mean that the baby
  // is known to be stable.
  const [label, color] = CONDITIONS[conditionOf(of)] ?? [];
  // "Stable" only where somebody said so.
  if (!label) return of.status === 'stable' ? <Tag color="info">Stable</Tag> : null;
  return <Tag color={color}>{label}</Tag>;
}

const columns: Column<Birth>[] = [
  { id: 'baby', title: 'Baby', value: birth => birth.name, cell: birth => <BabyCell birth={birth} /> },
  {
    id: 'born',
    title: 'Born',
    width: 158,
    // This stays the moment itself, while the cell shows it by the hospital's clock. Without the
    // check a birth with no time would give an invalid Date instead of nothing.
    value: birth => (birth.bornAt ? new Date(birth.bornAt) : undefined),
    cell: birth => (
      <CellLines>
        <span className="bn-line">{formatDateTime(byHospitalClock(birth.bornAt), 'short')}</span>
        <small>{birth.registrationNumber || 'No birth ID yet'}</small>
      </CellLines>
    ),
  },
  {
    id: 'weight',
    title: 'Weight',
    width: 92,
    value: birth => birth.weightGrams,
    align: 'left',
    // Kept in grams and shown in kilograms: 3250 goes to formatWeight as 3.25. An unknown weight
    // is passed on as undefined, since dividing it would give NaN.
    cell: birth => (
      <CellLines>
        <span className="bn-line bn-short">
          {formatWeight(birth.weightGrams === undefined ? undefined : birth.weightGrams / 1000)}
        </span>
        <small>{SEXES.label(birth.gender)}</small>
      </CellLines>
    ),
  },
  {
    id: 'delivery',
    title: 'Delivery',
    value: birth => DELIVERY_MODES.label(birth.deliveryMode),
    cell: birth => (
      <CellLines>
        <span>
          <DELIVERY_MODES.Badge of={birth.deliveryMode} />
        </span>
        <small>{birth.clinicianName}</small>
      </CellLines>
    ),
  },
  {
    id: 'apgar',
    title: 'Apgar',
    width: 84,
    value: apgarText,
    // With 6 after five minutes the hint shows for 24 hours from the birth, with 7 it doesn't
    // show. Where the time of birth can't be read, the birth doesn't count as past, so the hint
    // stays.
    cell: birth => (
      <CellLines>
        <span className="bn-line bn-short">{apgarText(birth) || '—'}</span>
        {needsReassessment(birth) && (
          <small className="bn-again" title="APGAR below 7 at 5 minutes — repeat at 10 minutes">
            Reassess
          </small>
        )}
      </CellLines>
    ),
  },
  {
    id: 'condition',
    title: 'State',
    value: conditionOf,
    cell: birth => <Condition of={birth} />,
    width: 94,
  },
];

/** The file has a column for everything. */
const fileColumns: Column<Birth>[] = [
  { id: 'baby', title: 'Baby', value: birth => birth.name },
  { id: 'number', title: 'Number', value: birth => birth.childNumber },
  { id: 'registration', title: 'Birth ID', value: birth => birth.registrationNumber },
  { id: 'mother', title: 'Mother', value: birth => birth.motherName },
  momentColumn('born', 'Born', birth => birth.bornAt),
  { id: 'sex', title: 'Sex', value: birth => SEXES.label(birth.gender) },
  { id: 'weight', title: 'Weight (g)', value: birth => birth.weightGrams },
  { id: 'delivery', title: 'Delivery', value: birth => DELIVERY_MODES.label(birth.deliveryMode) },
  // A spreadsheet may take "8 / 9" for a day.
  { id: 'apgar1', title: 'Apgar (1 min)', value: birth => birth.apgar1 },
  { id: 'apgar5', title: 'Apgar (5 min)', value: birth => birth.apgar5 },
  { id: 'attending', title: 'Attending', value: birth => birth.clinicianName },
  { id: 'condition', title: 'State', value: birth => CONDITIONS[conditionOf(birth)]?.[0] ?? '' },
];

interface BirthRegisterProps {
  desk: BirthDesk;
  scope: BirthScope;
  onOpen: (birth: Birth) => void;
  /**
   * Entries may be false or undefined, so a caller can write a condition in place of an action.
   */
  actions: (birth: Birth) => (RowAction | false | undefined)[];
}

/** All births and stillbirths of the hospital, the latest entry first. */
export function BirthRegister({ desk, scope, onOpen, actions }: BirthRegisterProps) {
  const register = useRegister({
    name: `births ${desk}`,
    choice: [scope],
    // Only the nurse's desk sends its scope. It is spread after the query because that has a scope
    // too, empty in ALL_BIRTHS, which would else win. For the other desks `false` spreads to
    // nothing.
    load: (query, signal) => loadRegister({ ...query, ...(desk === 'nurse' && { scope }) }, signal),
    filters: ALL_BIRTHS,
    size: BIRTH_PAGE_SIZE,
    ordered: true,
    changes: ['births', 'stillbirths', 'registry', 'nicu-admissions', 'deaths'],
  });
  const counts = register.loaded.data?.conditionCounts;
  const { condition } = register.filters;
  // The number is undefined until a page has loaded. It is also undefined when loadRegister
  // filters here, by sex for example, since it then returns just rows and a total. The two tabs
  // that only nurses have are built without this, so they show no number.
  const tab = (value: string, label: string) => ({ value, label, count: counts?.[value] });
  // A refusal (403) has words of its own at the doctor's desk only. Choosing a tab changes the
  // condition and leaves what the popover has set.
  return (
    <Register
      of={register}
      label="Births"
      people
      columns={columns}
      search="Baby, mother or birth ID"
      exportAs="births"
      exportColumns={fileColumns}
      failed={
        desk === 'doctor' && statusOf(register.loaded.error) === 403
          ? 'Birth Management data unavailable for Doctor role.'
          : desk === 'frontdesk'
            ? 'Failed to load births.'
            : "Couldn't load birth records."
      }
      empty="No birth records found."
      onOpen={onOpen}
      actions={actions}
    >
      <ViewTabs
        label="State"
        value={condition}
        onChange={value => register.set({ condition: value })}
        options={[
          { value: '', label: 'All' },
          tab('nicu', 'NICU'),
          tab('stillbirth', 'Stillbirths'),
          tab('stable', 'Not in NICU'),
          ...(desk === 'nurse'
            ? [
                { value: 'observation', label: 'Observation' },
                { value: 'discharged', label: 'Discharged' },
              ]
            : []),
        ]}
      />
      <MoreFilters filters={register.filters} set={register.set} />
    </Register>
  );
}

interface MoreFiltersProps {
  filters: BirthFilters;
  /**
   * Takes only the fields that change; the others keep their values.
   */
  set: (changes: Partial<BirthFilters>) => void;
}

function MoreFilters({ filters, set }: MoreFiltersProps) {
  const { period, gender, deliveryMode, from, to, maxApgar } = filters;
  // Compared with '' and not just tested for truth, because 0 is a real limit for the Apgar score:
  // a chosen sex and a limit of 0 make "Filters (2)". The condition isn't counted, as its tab
  // shows it already.
  const count = [period, gender, deliveryMode, from, to, maxApgar].filter(value => value !== '').length;
  // The lists of the selects are drawn inside the popover. In a portal, a click on an option would
  // count as one outside and close the popover. The select shows "ALL" where the filter holds '',
  // and turns it back on a change, so that "ALL" is neither counted nor sent. "Clear" empties the
  // same six fields that are counted, and leaves the tab as it is.
  return (
    <Popover position="bottom-end" withArrow trapFocus>
      <Popover.Target>
        <Button variant="default" leftSection={<IconFilter size={15} />}>
          {count > 0 ? `Filters (${count})` : 'Filters'}
        </Button>
      </Popover.Target>
      <Popover.Dropdown>
        <SimpleGrid cols={2} spacing="sm" w={420}>
          <Select
            label="Period"
            data={BIRTH_LIST_PERIODS.options}
            value={period || 'ALL'}
            allowDeselect={false}
            onChange={value => set({ period: value === 'ALL' ? '' : (value ?? '') })}
            comboboxProps={{ withinPortal: false }}
          />
          <Select
            label="Sex"
            clearable
            data={SEXES.options}
            value={gender || null}
            onChange={value => set({ gender: value ?? '' })}
            comboboxProps={{ withinPortal: false }}
          />
          <DateInput label="Born from" value={from} onChange={event => set({ from: event.target.value })} />
          <DateInput label="Born until" value={to} onChange={event => set({ to: event.target.value })} />
          <Select
            label="Delivery"
            clearable
            data={DELIVERY_MODE_FILTER_OPTIONS}
            value={deliveryMode || null}
            onChange={value => set({ deliveryMode: value ?? '' })}
            comboboxProps={{ withinPortal: false }}
          />
          <NumberField
            label="Apgar at most"
            min={0}
            max={10}
            decimals={0}
            value={maxApgar}
            onChange={value => set({ maxApgar: value })}
          />
          <Button
            variant="default"
            style={{ gridColumn: '1 / -1' }}
            disabled={count === 0}
            onClick={() => set({ period: '', gender: '', deliveryMode: '', from: '', to: '', maxApgar: '' })}
          >
            Clear
          </Button>
        </SimpleGrid>
      </Popover.Dropdown>
    </Popover>
  );
}
