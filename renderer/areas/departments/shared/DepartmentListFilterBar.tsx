/*
 * Draws the search box and the filters above a department's list of patients. It keeps no filter
 * values itself: each select reads from the PatientList it is given and writes back to it. One
 * table of choices supplies labels and options, and two lists of names decide which filters stand
 * in the bar and which in the popover. The button of the popover counts the hidden filters that
 * differ from their defaults, so that they aren't forgotten.
 */
import { Button, Indicator, Popover, Select, Stack } from '@mantine/core';
import { IconFilter } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { ENROLMENT_SOURCES, ENROLMENT_STATUSES, RISK_LEVELS } from '../vocabulary';
import { DEPARTMENT_LIST_FILTERS, type DepartmentListFilters } from './listFilters';
import type { PatientList } from './usePatientList';

type Name = keyof DepartmentListFilters;
type Options = readonly { value: string; label: string }[];

/**
 * Puts an entry in front that lifts the filter. Its value is the one that Choice also writes when
 * the Select reports null.
 */
const any = (label: string, options: Options) => [{ value: '', label }, ...options];
/**
 * These are the values that the filter stores, with a plain hyphen. Only the label gets a longer
 * dash: '5-14' is shown as "5–14", while '65+' stays as it is.
 */
const BANDS = ['0-4', '5-14', '15-24', '25-44', '45-64', '65+'];

/**
 * The Record type makes the compiler ask for an entry here for each filter that
 * DepartmentListFilters knows. `status` does without `any` because it has its own 'all' entry at
 * the end, and 'high,critical' is a single option that covers two risk levels.
 */
const CHOICES: Readonly<Record<Name, { label: string; options: Options }>> = {
  status: {
    label: 'Status',
    options: [...ENROLMENT_STATUSES.options, { value: 'all', label: 'Any status' }],
  },
  risk: {
    label: 'Risk',
    options: any('Any risk', [...RISK_LEVELS.options, { value: 'high,critical', label: 'High or critical' }]),
  },
  source: { label: 'Source', options: any('Any source', ENROLMENT_SOURCES.options) },
  followUp: {
    label: 'Follow-up',
    options: any('Any follow-up', [
      { value: 'due', label: 'Due today' },
      { value: 'overdue', label: 'Overdue' },
      { value: 'none', label: 'None scheduled' },
    ]),
  },
  treatment: {
    label: 'Treatment',
    options: any('Any treatment', [{ value: 'pending', label: 'Pending' }]),
  },
  gender: {
    label: 'Sex',
    options: any('Any sex', [
      { value: 'female', label: 'Female' },
      { value: 'male', label: 'Male' },
    ]),
  },
  ageBand: {
    label: 'Age',
    options: any(
      'Any age',
      BANDS.map(value => ({ value, label: value.replace('-', '–') })),
    ),
  },
  periodDays: {
    label: 'Enrolled',
    options: any('Any time', [
      { value: 'today', label: 'Today' },
      { value: '7', label: 'Last 7 days' },
      { value: '30', label: 'Last 30 days' },
      { value: '90', label: 'Last 90 days' },
      { value: '365', label: 'Last year' },
    ]),
  },
};

/**
 * A filter is drawn only if its name is in this list or the next. The compiler doesn't notice a
 * name that is in neither, so a new filter has to be added to one of them by hand.
 */
const IN_SIGHT = ['status', 'risk', 'followUp'] as const;
const BEHIND = ['treatment', 'source', 'gender', 'ageBand', 'periodDays'] as const;

interface ChoiceProps {
  of: PatientList;
  name: Name;
  named?: boolean;
}

/**
 * With `named`, the select stands in the popover: it has a visible label, and its options open
 * inside the popover, since a click on options drawn elsewhere in the page could count as a click
 * outside and close it. In the bar, the label is there for screen readers only.
 */
function Choice({ of, name, named }: ChoiceProps) {
  const { label, options } = CHOICES[name];
  return (
    <Select
      {...(named ? { label } : { 'aria-label': label, w: 150 })}
      data={[...options]}
      value={of.filters[name]}
      onChange={value => of.setFilters({ [name]: value ?? '' })}
      allowDeselect={false}
      comboboxProps={{ withinPortal: !named }}
    />
  );
}

interface DepartmentListFilterBarProps {
  of: PatientList;
  /** A filter of this screen alone, behind the others. */
  more?: { isSet: boolean; field: ReactNode };
}

/** Searches and filters a department's patients; what few people need stands behind "More filters". */
export function DepartmentListFilterBar({ of, more }: DepartmentListFilterBarProps) {
  // Compares with the default and not with an empty value, so a filter whose default is a real
  // choice isn't counted until somebody changes it.
  const isSet = (name: Name) => of.filters[name] !== DEPARTMENT_LIST_FILTERS[name];
  // With treatment and sex chosen and the screen's own filter set, this is 2 + 1 = 3. At 0 the
  // badge is hidden.
  const behind = BEHIND.filter(isSet).length + Number(more?.isSet ?? false);
  return (
    <Toolbar
      right={
        <>
          {of.isNarrowed && (
            <Button variant="subtle" size="xs" onClick={of.clear}>
              Clear filters
            </Button>
          )}
          <Popover position="bottom-end" width={240} shadow="md">
            <Popover.Target>
              <Indicator disabled={behind === 0} label={behind} size={18}>
                <Button variant="default" leftSection={<IconFilter size={16} />}>
                  More filters
                </Button>
              </Indicator>
            </Popover.Target>
            <Popover.Dropdown>
              <Stack gap="xs">
                {BEHIND.map(name => (
                  <Choice key={name} of={of} name={name} named />
                ))}
                {more?.field}
              </Stack>
            </Popover.Dropdown>
          </Popover>
        </>
      }
    >
      <SearchBox
        value={of.search}
        onChange={of.setSearch}
        placeholder="Search name, MRN, national ID or department number"
      />
      {IN_SIGHT.map(name => (
        <Choice key={name} of={of} name={name} />
      ))}
    </Toolbar>
  );
}
