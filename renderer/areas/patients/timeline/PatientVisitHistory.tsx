import { Button } from '@mantine/core';
import { IconPrinter } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import type { Fields } from '#core/kit/answers';
import { Below } from '#ui/data/Below';
import { Loaded } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { ViewTabs } from '#ui/page/ViewTabs';
import { patientName, patientNumber } from '#ui/people/patientFacts';
import { birthOnPaper } from '#ui/people/patientIdentity';
import { patientOf } from '../services/patient';
import { ChartTrouble } from '../shared/record/ChartTrouble';
import { VitalTrends } from '../shared/trends/VitalTrends';
import { Events, Medicines, Notes, Referrals, Schedule } from './HistoryLists';
import { LabResults } from './LabResults';
import { PrintNotesDialog } from './PrintNotesDialog';
import { type PatientVisitHistoryData, usePatientVisitHistory } from './usePatientVisitHistory';
import { NOT_KNOWN, printedVitalsText } from './vitalsTexts';
import './visit-history.css';

export interface PatientVisitHistoryProps {
  patientId: string;
  /** Who it is, for the printed notes; its `clinical` record may say the vitals in words. */
  patient: Fields;
}

type View = 'timeline' | 'schedule' | 'notes' | 'results' | 'medicines' | 'referrals' | 'vitals';

const VIEWS: { value: View; label: string }[] = [
  { value: 'timeline', label: 'Timeline' },
  { value: 'schedule', label: 'Schedule' },
  { value: 'notes', label: 'Notes' },
  { value: 'results', label: 'Results' },
  { value: 'medicines', label: 'Medicines' },
  { value: 'referrals', label: 'Referrals' },
  { value: 'vitals', label: 'Vitals' },
];

/** The story of a patient's care at this facility. */
export const PatientVisitHistory = (props: PatientVisitHistoryProps) => (
  <VisitHistory key={props.patientId} {...props} />
);

function VisitHistory({ patientId, patient }: PatientVisitHistoryProps) {
  const [view, setView] = useState<View>('timeline');
  const clinical = patient.clinical as Fields | undefined;
  const history = usePatientVisitHistory(patientId, clinical);
  const { notes, latest, snapshot, summary } = history;
  const [isPrinting, setIsPrinting] = useState(false);
  const isUnknown = history.vitalsLine === NOT_KNOWN;
  return (
    <PageCard
      flush
      title="History"
      tools={
        <Button
          size="xs"
          variant="default"
          leftSection={<IconPrinter size={14} />}
          disabled={notes.length === 0}
          onClick={() => setIsPrinting(true)}
        >
          Print notes
        </Button>
      }
    >
      <p className="vh-vitals">
        <b>Latest vitals</b> {isUnknown ? vitalsPlaceholder([latest, snapshot, summary]) : history.vitalsLine}
      </p>
      <Below of={[latest, snapshot, summary]}>
        <div className="vh-views">
          <ViewTabs label="Part of the history" value={view} onChange={setView} options={VIEWS} />
        </div>
      </Below>
      {draw(view, history, patient)}
      {isPrinting && (
        <PrintNotesDialog
          notes={notes}
          facts={factsOf(patient, history, clinical)}
          isPartial={[history.medicalNotes, history.patientNotes].some(each => each.data === undefined)}
          foot={[patientName(patient), patientNumber(patient)].filter(Boolean).join(' · ')}
          onClose={() => setIsPrinting(false)}
        />
      )}
    </PageCard>
  );
}

const vitalsPlaceholder = (sources: readonly LoadedState<unknown>[]): string => {
  if (sources.some(each => each.loading)) return '…';
  return sources.some(each => each.error) ? 'could not be loaded' : NOT_KNOWN;
};

function draw(view: View, history: PatientVisitHistoryData, patient: Fields): ReactNode {
  const { names } = history;
  switch (view) {
    case 'timeline':
      return (
        <Loaded
          from={history.timeline}
          failed="The timeline could not be loaded."
          empty="Nothing has been recorded yet"
        >
          {rows => <Events rows={rows} />}
        </Loaded>
      );
    case 'schedule':
      return (
        <Loaded
          from={history.schedule}
          failed="The appointments could not be loaded."
          empty="No appointments"
        >
          {rows => <Schedule rows={rows} />}
        </Loaded>
      );
    case 'notes': {
      const sources = [history.medicalNotes, history.patientNotes];
      const known = sources.find(each => each.data !== undefined);
      return (
        <>
          {known && <ChartTrouble of={sources.map(each => ['some of the notes', each] as const)} />}
          <Loaded
            from={known ?? history.medicalNotes}
            failed="The notes could not be loaded."
            isEmpty={() => history.notes.length === 0}
            empty="No notes yet"
          >
            {() => <Notes rows={history.notes} />}
          </Loaded>
        </>
      );
    }
    case 'results':
      return (
        <Loaded
          from={history.labResults}
          failed="The laboratory results could not be loaded."
          empty="No laboratory results"
        >
          {rows => <LabResults rows={rows} />}
        </Loaded>
      );
    case 'medicines':
      return (
        <Loaded
          from={history.medications}
          failed="The medicines could not be loaded."
          empty="No medicines prescribed"
        >
          {rows => <Medicines rows={rows} prescribers={names.prescribers} />}
        </Loaded>
      );
    case 'referrals':
      return (
        <Loaded from={history.referrals} failed="The referrals could not be loaded." empty="No referrals">
          {rows => <Referrals rows={rows} facilities={names.facilities} departments={names.departments} />}
        </Loaded>
      );
    case 'vitals':
      return (
        <Loaded from={history.vitals} failed="The vitals could not be loaded.">
          {answer => (
            <div className="vh-trends">
              <VitalTrends history={answer} owner={patient} />
            </div>
          )}
        </Loaded>
      );
  }
}

const factsOf = (
  patient: Fields,
  history: PatientVisitHistoryData,
  clinical?: Fields,
): [label: string, value: string][] => [
  ['Patient', patientName(patient)],
  ['No.', patientNumber(patient)],
  ['Born', birthOnPaper(patientOf(patient), 'short')],
  ['Sex', patientOf(patient).gender],
  [
    'Vitals',
    printedVitalsText({ source: history.summaryRecord, latestReading: history.vitalsNow, visit: clinical }),
  ],
];
