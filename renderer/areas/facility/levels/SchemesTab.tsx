/*
 * Shows the level schemes as a searchable table and swaps the whole view for an editor while one
 * is open. The open state decides which of the two is drawn: a row's button or "New scheme" sets
 * it, closing or saving clears it. Loaded rows feed both sides, the table through the search
 * filter and the editor as the list of other schemes. After a save the table is loaded again and
 * the parent is told through onSchemes.
 */
import { Button } from '@mantine/core';
import { useMemo, useState } from 'react';
import type { LevelScheme } from '#core/access/policyRecords';
import { levelAuthorityService } from '#core/access/policyServices';
import { StateTag } from '#ui/badges/StateTag';
import { useBannerLoad } from '#ui/data/banners';
import { Loaded } from '#ui/data/Loaded';
import { PageCard } from '#ui/page/PageCard';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { twoLines } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import { searchRows } from '#ui/table/registerRules';
import type { Column } from '#ui/table/tableRules';
import { countryLabel } from '../vocabulary';
import type { ConsoleViewProps } from './LevelAuthorityConsole';
import { SchemeEditor } from './SchemeEditor';

const GENERIC = 'Generic — any country';

const columnsFor = (countries: ConsoleViewProps['countries']): Column<LevelScheme>[] => [
  {
    id: 'name',
    title: 'Scheme',
    // The value is the plain name, while the cell puts the scheme code on a second line below it.
    value: row => row.name,
    cell: twoLines(
      ({ name }) => <b>{name}</b>,
      ({ schemeCode }) => schemeCode,
    ),
  },
  {
    id: 'country',
    title: 'Country',
    // A name that came with the scheme wins over the list of countries; where neither gives a
    // label, as for a scheme without a country, GENERIC stands there.
    value: ({ countryCode, countryName }) =>
      countryLabel(countryName ? [{ code: countryCode, name: countryName }] : countries, countryCode) ||
      GENERIC,
  },
  { id: 'levels', title: 'Levels', value: row => row.levels.length },
  { id: 'facilities', title: 'Facilities', value: row => row.facilityCount || undefined },
  {
    id: 'status',
    title: 'Status',
    value: row => row.isActive,
    cell: row => <StateTag>{row.isActive ? 'Active' : 'Inactive'}</StateTag>,
  },
];

/**
 * The line feed keeps the fields apart, so that the end of a name and the start of a code don't
 * run together into text that nobody wrote.
 */
const textOf = ({ name, schemeCode, countryName, countryCode }: LevelScheme) =>
  [name, schemeCode, countryName, countryCode].join('\n');

/** The classifications of the countries, each mapped onto the seven tiers. */
export function SchemesTab(props: ConsoleViewProps) {
  const { scope, countries, setError, onSchemes } = props;
  const columns = useMemo(() => columnsFor(countries), [countries]);
  const [search, setSearch] = useState('');
  // Undefined means the table, 'new' an empty editor, and a scheme the editor for that row as it
  // was when clicked.
  const [open, setOpen] = useState<LevelScheme | 'new'>();
  const schemes = useBannerLoad(setError, { load: levelAuthorityService.listAdminSchemes });
  const list = schemes.data ?? [];

  // This return has to stay below the hooks above, since React needs the same hooks in the same
  // order at every render.
  if (open)
    return (
      <SchemeEditor
        {...props}
        key={open === 'new' ? 'new' : open.schemeCode}
        scheme={open === 'new' ? undefined : open}
        others={list}
        onClose={() => setOpen(undefined)}
        onSaved={() => {
          // The editor closes at once; the reload isn't waited for.
          setOpen(undefined);
          void schemes.reload();
          onSchemes();
        }}
      />
    );
  return (
    <>
      <p className="la-note">
        A scheme is a country's own facility levels, each mapped onto one of Velto's 7 canonical tiers; the
        tier decides the modules (Policy tab). Any country without its own scheme can use{' '}
        <b>Universal levels</b>. New schemes start inactive — check them, then tick Active. Moving a level to
        another tier changes every facility on it, so it is previewed first and refused if a module with live
        records would switch off.
      </p>
      <PageCard flush>
        <Toolbar
          right={
            (scope.global || scope.countries.length > 0) && (
              <Button onClick={() => setOpen('new')}>New scheme</Button>
            )
          }
        >
          <SearchBox value={search} onChange={setSearch} placeholder="Search schemes or countries" />
        </Toolbar>
        <Loaded from={schemes} failed="The schemes could not be loaded.">
          {rows => (
            <DataTable
              label="Schemes"
              rows={searchRows(rows, search, textOf)}
              columns={columns}
              rowKey={row => row.schemeCode}
              people
              next={row => ({ label: row.editable ? 'Edit' : 'View', onClick: () => setOpen(row) })}
              empty="No schemes found."
            />
          )}
        </Loaded>
      </PageCard>
    </>
  );
}
