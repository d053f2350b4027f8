/*
 * Shows the imaging worklist, narrows it, and opens one examination for reading or reporting. Rows
 * come from one hook, pass the modality and origin filters and the search, and then the chosen
 * tab, before they reach the table. The tools above the table get the rows from before the tab is
 * applied. Each row offers a main button and a menu, both made from the same list of steps. While
 * a row is open its report page takes the place of the list, and closing it brings the list back.
 */
import { Button, Select } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useDeferredValue, useMemo, useState } from 'react';
import { ActionError } from '#ui/data/ActionError';
import { useKept } from '#ui/data/useKept';
import { useStatusActions } from '#ui/dialogs/useStatusActions';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { DataTable } from '#ui/table/DataTable';
import { searchRows } from '#ui/table/registerRules';
import { RADIOLOGY_MODALITIES } from '../../shared/imaging/imagingWords';
import { aboutExamination, imagingSteps } from '../imagingSteps';
import { useImagingWork } from '../useImagingWork';
import { LOADING_MORE, WorkLoaded } from '../WorkLoaded';
import { WorkTools } from '../WorkTools';
import { worklistColumns } from '../worklistColumns';
import { numbered, rowKey, searchedText, stageOf, type WorklistRow } from '../worklistRules';
import { NewRequestDialog } from './NewRequestDialog';
import { StudyReportView } from './StudyReportView';
import { fitsTab, WORKLIST_TABS, type WorklistTab } from './worklistTabs';

/**
 * An empty text means no filter. The selects below turn it into null, which is their own word for
 * nothing chosen, and back again.
 */
const ANY = { tab: 'open' as WorklistTab, modality: '', origin: '' };
const ORIGINS = [
  { value: 'in-house', label: 'In-house' },
  { value: 'referred', label: 'Referred' },
];

/** The department's work: what has to be scheduled, taken and read, whoever asked for it. */
export function ImagingRequestsSection() {
  const work = useImagingWork('requests');
  const [filters, setFilters] = useKept('imaging worklist', ANY);
  const [search, setSearch] = useKept('imaging worklist search', '');
  // Only the id and the origin of this row go to the report page, which loads its own copy. The
  // row may therefore grow old without harm to the report.
  const [opened, setOpened] = useState<WorklistRow>();
  const [isLogging, setIsLogging] = useState(false);
  const status = useStatusActions<WorklistRow>({ about: aboutExamination, reload: work });
  // Splits the steps of a row into the main button and the menu. Steps [A, B] give A as the button
  // and [B] as the menu; in the reporting stage the button stays undefined, so the table puts
  // "Write report" there and both A and B go to the menu. Without any step the button becomes
  // "View".
  const stepsOf = (row: WorklistRow) => {
    const steps = status.rowActions(row, imagingSteps(row));
    // What is taken waits for its report first.
    const [next, ...others] = stageOf(row) === 'reporting' ? [undefined, ...steps] : steps;
    return { next, others };
  };
  // Merges into the latest filters, so a change of the tab leaves modality and origin as they are.
  const set = (changes: Partial<typeof ANY>) => setFilters(before => ({ ...before, ...changes }));

  // The box shows each letter at once, while the search through the rows may lag behind it.
  const typed = useDeferredValue(search);
  const { modality, origin, tab } = filters;
  const fitting = useMemo(() => {
    const chosen = work.rows.filter(
      row => (!modality || row.modality === modality) && (!origin || row.origin === origin),
    );
    return searchRows(chosen, typed, searchedText);
  }, [work.rows, modality, origin, typed]);
  // Kept apart from the search above, so that changing the tab does not search all rows again.
  const rows = useMemo(() => numbered(fitting.filter(row => fitsTab(row, tab))), [fitting, tab]);

  // This return has to stay below all hooks, since React needs them called in the same order
  // whether or not a row is open.
  if (opened) {
    // Publishing and going back end alike. This component stays mounted meanwhile, so the list
    // returns with its filters.
    const close = () => setOpened(undefined);
    return (
      <StudyReportView
        key={rowKey(opened)}
        id={opened.id}
        origin={opened.origin}
        onDone={close}
        onBack={close}
      />
    );
  }
  return (
    <>
      <PageHeader title="Imaging Requests">
        <Button leftSection={<IconPlus size={16} />} onClick={() => setIsLogging(true)}>
          Log request
        </Button>
      </PageHeader>
      <ActionError of={status} />
      <PageCard flush>
        <WorkTools
          work={work}
          rows={fitting}
          label="Stage"
          tabs={WORKLIST_TABS}
          tab={tab}
          onTab={value => set({ tab: value })}
          fits={fitsTab}
          search={search}
          onSearch={setSearch}
        >
          <Select
            aria-label="Modality"
            placeholder="Modality"
            data={RADIOLOGY_MODALITIES.options}
            value={modality || null}
            onChange={value => set({ modality: value ?? '' })}
            clearable
            w={126}
          />
          <Select
            aria-label="Origin"
            placeholder="Origin"
            data={ORIGINS}
            value={origin || null}
            onChange={value => set({ origin: value ?? '' })}
            clearable
            w={112}
          />
        </WorkTools>
        <WorkLoaded work={work}>
          <DataTable
            name="imaging worklist"
            label="Imaging requests"
            rows={rows}
            columns={worklistColumns(rows)}
            rowKey={rowKey}
            growing={work.isGrowing}
            people
            pageSize={20}
            onOpen={setOpened}
            openLabel=""
            next={row =>
              stepsOf(row).next ?? {
                label: stageOf(row) === 'reporting' ? 'Write report' : 'View',
                onClick: () => setOpened(row),
              }
            }
            actions={row => stepsOf(row).others}
            filtered={search.trim() !== '' || modality !== '' || origin !== ''}
            onClearFilters={() => {
              // The tab stays as it is. `filtered` above leaves it out too, so an empty tab alone
              // does not count as filtered.
              setSearch('');
              set({ modality: '', origin: '' });
            }}
            empty={work.isGrowing ? LOADING_MORE : tab === 'open' ? 'No examination is waiting' : 'None'}
          />
        </WorkLoaded>
      </PageCard>
      {status.dialog}
      {isLogging && (
        <NewRequestDialog onLogged={() => void work.reload()} onClose={() => setIsLogging(false)} />
      )}
    </>
  );
}
