/*
 * Draws the card shared by several registers: filters for region and kind of facility, tabs, a
 * search box, the table and its pages. The parent owns the choice and the rows and hears of
 * changes through the callbacks. The one state kept here is the text being typed, which reaches
 * the parent through `onSearch` after a pause and comes back as `search`. The frame doesn't filter
 * or cut the rows itself; it shows the children it is given.
 */
import { Group, Select, Table } from '@mantine/core';
import { useDebouncedCallback } from '@mantine/hooks';
import { type ReactNode, useEffect, useState } from 'react';
import type { Fields } from '#core/kit/answers';
import { FormerRows } from '#ui/data/FormerRows';
import { PageCard } from '#ui/page/PageCard';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { areaOptions } from '../map/areaOptions';
import { SurveillancePagination } from '../shared/SurveillancePagination';
import { FACILITY_TYPE_FILTERS } from '../vocabulary';

/**
 * What a register passes on from its own state, apart from what is fixed for its kind.
 */
export interface RegisterInputs<Tab extends string = string> {
  activeTab: Tab;
  onTabChange: (tab: Tab) => void;
  regions: readonly Fields[];
  /**
   * The empty text means no particular region. It reads "All Regions", or "Your area" where the
   * region is locked.
   */
  selectedRegion: string;
  onRegionChange: (code: string) => void;
  /** Whoever sees one region stays there. */
  isRegionLocked?: boolean;
  selectedFacilityType: string;
  onFacilityTypeChange: (type: string) => void;
  /**
   * The search the parent knows of, which lags behind the box while somebody types.
   */
  search: string;
  onSearch: (text: string) => void;
  page: number;
  totalPages: number;
  onPageChange: (page: number) => void;
  /** In place of the rows: there is none, or they could not be loaded. */
  emptyRow: ReactNode;
  /** Above the rows: why they may be old. */
  notice?: ReactNode;
  /** The rows answer the page or the search before this one. */
  isFormer?: boolean;
}

interface RegisterFrameProps<Tab extends string> extends RegisterInputs<Tab> {
  title: string;
  icon: ReactNode;
  placeholder: string;
  tabs: readonly Tab[];
  /**
   * How many entries of FACILITY_TYPE_FILTERS are offered, counted from the start. The order of
   * that list therefore decides which kinds a register with a smaller number leaves out.
   */
  facilityTypes: number;
  /**
   * The headings double as React keys, so no two of them may be the same.
   */
  columns: readonly string[];
  /**
   * Rows of the table: they are put straight into its body and have to match `columns` in number
   * and order.
   */
  children: ReactNode;
  /**
   * Decides between `emptyRow` and the children. The frame can't tell from the children whether
   * there are rows.
   */
  isEmpty: boolean;
  /** In place of the table and its pages. */
  instead?: ReactNode;
}

/**
 * Each key starts the wait anew, so a word typed quickly leads to one search and not to one for
 * each letter.
 */
const QUIET_MS = 350;

/** What the registers of patients, births and deaths have in common. */
export function RegisterFrame<Tab extends string>(props: RegisterFrameProps<Tab>) {
  const { title, icon, tabs, activeTab, onTabChange, page, totalPages, onPageChange, search, onSearch } =
    props;
  // Kept apart from `search` so that the box follows each key at once, though the parent hears of
  // it later.
  const [typed, setTyped] = useState(search);
  const report = useDebouncedCallback(onSearch, QUIET_MS);
  // Another tab may have emptied it.
  useEffect(() => setTyped(search), [search]);
  // Both selects can report null, which is turned into the empty text that the parent expects.
  // `instead` takes the place of table and pages as soon as it is neither null nor undefined; the
  // filters, the search and the notice stay, so a user can still choose something else.
  return (
    <PageCard
      flush
      title={
        <span className="sp-title">
          {icon} {title}
        </span>
      }
      tools={
        <Group gap="xs" wrap="nowrap">
          <Select
            size="xs"
            w={140}
            aria-label={`${title}: region`}
            allowDeselect={false}
            disabled={props.isRegionLocked}
            data={[
              { value: '', label: props.isRegionLocked ? 'Your area' : 'All Regions' },
              ...areaOptions(props.regions, 'region'),
            ]}
            value={props.selectedRegion}
            onChange={code => props.onRegionChange(code ?? '')}
          />
          <Select
            size="xs"
            w={130}
            aria-label={`${title}: kind of facility`}
            allowDeselect={false}
            data={FACILITY_TYPE_FILTERS.slice(0, props.facilityTypes)}
            value={props.selectedFacilityType}
            onChange={type => props.onFacilityTypeChange(type ?? '')}
          />
        </Group>
      }
    >
      <Toolbar
        right={
          <ViewTabs
            label={title}
            value={activeTab}
            onChange={onTabChange}
            options={tabs.map(value => ({ value, label: value }))}
          />
        }
      >
        <SearchBox
          value={typed}
          placeholder={props.placeholder}
          onChange={text => {
            // The box first, the parent after the pause. When the parent then passes the same text
            // back, the effect above sets what is already there.
            setTyped(text);
            report(text);
          }}
        />
      </Toolbar>
      {props.notice}
      {props.instead ?? (
        <>
          <FormerRows former={props.isFormer ?? false}>
            <Table.ScrollContainer minWidth={820}>
              <Table verticalSpacing="xs" className="sp-register">
                <Table.Thead>
                  <Table.Tr>
                    {props.columns.map(column => (
                      <Table.Th key={column}>{column}</Table.Th>
                    ))}
                  </Table.Tr>
                </Table.Thead>
                <Table.Tbody>{props.isEmpty ? props.emptyRow : props.children}</Table.Tbody>
              </Table>
            </Table.ScrollContainer>
          </FormerRows>
          <SurveillancePagination
            label={`${title}: pages`}
            page={page}
            totalPages={totalPages}
            onPage={onPageChange}
          />
        </>
      )}
    </PageCard>
  );
}
