import { Select } from '@mantine/core';
import { useMemo, useState } from 'react';
import type { LevelledFacility } from '#core/access/policyRecords';
import { levelAuthorityService } from '#core/access/policyServices';
import { formatDateTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { SidePanel, useSidePanel, WithSidePanel } from '#ui/page/SidePanel';
import { CellLines } from '#ui/table/CellLines';
import { twoLines } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { type RegisterQuery, useRegister } from '#ui/table/useRegister';
import { countryLabel, FACILITY_TYPES, LEVEL_AUTHORITY_TYPE_FILTERS } from '../vocabulary';
import { FacilityDetails } from './FacilityDetails';
import type { ConsoleViewProps } from './LevelAuthorityConsole';
import { governedCountries } from './levelRules';

const columnsWith = (countries: ConsoleViewProps['countries']): Column<LevelledFacility>[] => [
  {
    id: 'name',
    title: 'Facility',
    value: row => row.name,
    cell: twoLines(
      ({ name }) => <b>{name}</b>,
      ({ organizationType, countryCode }) =>
        [FACILITY_TYPES.label(organizationType), countryLabel(countries, countryCode) || 'No country']
          .filter(Boolean)
          .join(' · '),
    ),
  },
  {
    id: 'level',
    title: 'Level',
    value: row => row.levelLabel,
    cell: row => (
      <CellLines>
        {row.levelCode ? (
          `${row.levelCode} · ${row.levelLabel}`
        ) : (
          <span>
            <Tag color="gray">No level</Tag>
          </span>
        )}
        {row.provisional && (
          <span>
            <Tag color="yellow">Provisional</Tag>
          </span>
        )}
        {row.plannedFrom && (
          <span>
            <Tag color="blue">
              {row.plannedLevel || 'No level'} on {formatDateTime(row.plannedFrom)}
            </Tag>
          </span>
        )}
      </CellLines>
    ),
  },
];

interface Filters {
  type: string;
  countryCode: string;
}

const FILTERS: Filters = { type: 'all', countryCode: '' };

function loadFacilities({ type = 'all', ...query }: RegisterQuery<Filters>, signal?: AbortSignal) {
  const chosen = LEVEL_AUTHORITY_TYPE_FILTERS.find(({ value }) => value === type);
  return levelAuthorityService.listFacilities(
    { ...query, organizationType: chosen?.types.join(',') },
    signal,
  );
}

/** All facilities of the countries that somebody governs, and beside them the one that is decided on. */
export function FacilitiesTab(props: ConsoleViewProps) {
  const { scope, countries } = props;
  const register = useRegister<LevelledFacility, Filters>({
    load: loadFacilities,
    filters: FILTERS,
    ordered: true,
  });
  const columns = useMemo(() => columnsWith(countries), [countries]);
  const panel = useSidePanel(register);
  const open = panel.open && (register.rows.find(({ _id }) => _id === panel.open?._id) ?? panel.open);
  const [wide, setWide] = useState('');
  return (
    <WithSidePanel
      wide={open !== undefined && wide === open._id}
      panel={
        open && (
          <SidePanel
            key={open._id}
            title={open.name}
            sub={`${FACILITY_TYPES.label(open.organizationType)} · ${countryLabel(countries, open.countryCode) || 'No country'}`}
            onClose={panel.close}
          >
            <FacilityDetails
              {...props}
              facility={open}
              onWide={isWide => setWide(isWide ? open._id : '')}
              onChanged={register.reload}
            />
          </SidePanel>
        )
      }
    >
      <Register
        of={register}
        label="Facilities"
        search="Search facilities"
        columns={columns}
        openKey={open?._id}
        onOpen={panel.show}
        openLabel=""
        people
        failed="The facilities could not be loaded."
        empty="No facilities in the countries you govern."
      >
        <Select
          aria-label="Type"
          className="la-narrow"
          allowDeselect={false}
          data={LEVEL_AUTHORITY_TYPE_FILTERS.map(({ value, label }) => ({ value, label }))}
          value={register.filters.type}
          onChange={type => register.set({ type: type ?? 'all' })}
        />
        <Select
          aria-label="Country"
          className="la-narrow"
          placeholder="All countries"
          searchable
          clearable
          data={governedCountries(countries, scope).map(({ code }) => ({
            value: code,
            label: countryLabel(countries, code),
          }))}
          {...register.field('countryCode')}
        />
      </Register>
    </WithSidePanel>
  );
}
