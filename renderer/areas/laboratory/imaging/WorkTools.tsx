import { Group } from '@mantine/core';
import type { ReactNode } from 'react';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ImagingWork } from './useImagingWork';
import type { WorklistRow } from './worklistRules';

interface WorkToolsProps<Tab extends string> {
  work: ImagingWork;
  /** Those that fit the search and the filters, of all tabs. */
  rows: readonly WorklistRow[];
  label: string;
  tabs: readonly { value: Tab; label: string; color?: string }[];
  tab: Tab;
  onTab: (tab: Tab) => void;
  fits: (row: WorklistRow, tab: Tab) => boolean;
  search: string;
  onSearch: (typed: string) => void;
  /** More filters, beside the search. */
  children?: ReactNode;
}

/** Above each list of examinations: its tabs, counted once all of them are there, and the search. */
export function WorkTools<Tab extends string>(props: WorkToolsProps<Tab>) {
  const { work, rows, label, tabs, tab, onTab, fits, search, onSearch, children } = props;
  return (
    <Toolbar>
      <ViewTabs
        label={label}
        value={tab}
        onChange={onTab}
        options={tabs.map(option => ({
          ...option,
          count: work.isGrowing ? undefined : rows.filter(row => fits(row, option.value)).length,
        }))}
      />
      {/* Where all don't fit in one line, they go below the tabs and leave those in theirs. */}
      <SearchBox value={search} onChange={onSearch} placeholder="Patient, number or body part" width={250} />
      {children && <Group gap="sm">{children}</Group>}
    </Toolbar>
  );
}
