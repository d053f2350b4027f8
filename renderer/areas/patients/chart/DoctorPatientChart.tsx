import { Button, Tabs } from '@mantine/core';
import { IconMessageQuestion, IconPlus } from '@tabler/icons-react';
import { type ComponentType, type ReactNode, useMemo, useState } from 'react';
import { dangersIn } from '#core/clinical/patientWarnings';
import { useAllThere } from '#ui/data/useAllThere';
import type { LoadedState } from '#ui/data/useLoaded';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { awaited } from '../services/usePatientAllergies';
import { PatientView } from '../shared/patientParts';
import { isPatientDeceased } from '../shared/patientState';
import { visitLink } from '../shared/presentVisit';
import { NotOpenedHere } from '../shared/record/ChartTrouble';
import { useBarHeight } from '../shared/record/useBarHeight';
import { criticalInShort } from '../shared/results/CriticalResults';
import type { VitalCard } from '../shared/trends/vitalChart';
import { AddVitalsModal, type RecordedVital } from '../shared/vitals/AddVitalsModal';
import { type ChartSection, chartSections } from './chartSections';
import type { ChartPatient } from './chartTypes';
import { ChartHeader } from './header/ChartHeader';
import { type ConditionChange, ConditionPicker } from './header/ConditionPicker';
import { usePatientChart } from './usePatientChart';
import './chart.css';

export interface DoctorPatientChartProps {
  /** The row that was opened. */
  patient: ChartPatient;
  onBack?: () => void;
  /** Nothing may be recorded or changed. */
  readOnly?: boolean;
  /** Whether operative reports and discharge summaries may be published. */
  canPublish?: boolean;
  /** The dashboard's own actions, before the chart's. */
  actions?: ReactNode;
  /** The main button, which stands last; without it that is recording vital signs. */
  mainAction?: ReactNode;
  /** What these two go by: none is seen before it has come, or another button would stand in its place. */
  actionsFrom?: LoadedState<unknown>;
  /** Asks another department for its opinion; without it nobody is asked from here. */
  RequestConsultation?: ComponentType<RequestConsultationProps>;
  /** The opinions that were asked for, in place of the plain list. */
  consultations?: ReactNode;
  /** Sections that the dashboard draws by itself, by their names: "medicines", "blood" … */
  own?: Readonly<Record<string, ReactNode>>;
  /** Further sections of the dashboard, after the overview. */
  more?: readonly ChartSection[];
  /** False: nobody measures from here, though other things may be recorded. */
  canMeasure?: boolean;
  /** The patient was put on the warning or critical list: others must hear of it. */
  onEscalate?: (change: ConditionChange) => void;
}

export interface RequestConsultationProps {
  patient: ChartPatient;
  onClose: () => void;
  onSuccess: () => void;
}

/** One patient as the doctor sees them: what must not be overlooked, the vitals, and every section. */
export const DoctorPatientChart = (props: DoctorPatientChartProps) => (
  // Another patient starts with nothing of the last one: no data, no dialog, no answer under way.
  <Chart key={props.patient._id || props.patient.id} {...props} />
);

function Chart(props: DoctorPatientChartProps) {
  const { patient, readOnly = false, canPublish = true, onBack, RequestConsultation, own } = props;
  const canMeasure = !readOnly && props.canMeasure !== false;
  const chart = usePatientChart(patient);
  const { patientId } = chart;
  const [tab, setTab] = useState('overview');
  // A section stays once it was opened: what was typed there waits for the way back.
  const [opened, setOpened] = useState(['overview']);
  const [measured, setMeasured] = useState<VitalCard['tab']>();
  const [isAsking, setIsAsking] = useState(false);
  const [unsaved, setUnsaved] = useState({ notes: false, 'body-maps': false });
  const onUnsaved = useMemo(() => {
    const telling = (section: keyof typeof unsaved) => (isUnsaved: boolean) =>
      setUnsaved(before => ({ ...before, [section]: isUnsaved }));
    const listeners = { notes: telling('notes'), 'body-maps': telling('body-maps') };
    return (section: keyof typeof unsaved) => listeners[section];
  }, []);

  const show = (section: string) => {
    setTab(section);
    setOpened(before => (before.includes(section) ? before : [...before, section]));
  };
  const guard = useUnsaved(Object.values(unsaved).includes(true));
  const leave = () => guard.leave(() => onBack?.());
  const onVital = (reading?: RecordedVital) => {
    chart.addReading(reading);
    void chart.latest.reload();
    void chart.history.reload();
  };
  // Trials are asked for once, when it is known where the patient is; what a doctor answers there then stays.
  const isLocating = [chart.admissions, chart.emergencies, chart.visits].some(({ loading }) => loading);
  const [isLocated, setLocated] = useState(false);
  if (!isLocating && !isLocated) setLocated(true);
  // What was found before stays to be written down: notes, forms, summaries.
  const isDead = isPatientDeceased(chart.patient);
  const findings = [
    ...(chart.criticals.data?.open ?? []).map(each => ({
      text: criticalInShort(each),
      at: each.resultedAt,
    })),
    ...chart.chips
      .filter(({ kind }) => kind === 'vital')
      .map(({ label, at }) => ({ text: label.replace(/^Critical /, ''), at })),
    ...dangersIn(chart.patient.warnings),
  ];
  const onAddVitals = canMeasure && !isDead ? setMeasured : undefined;
  const [[overview, ...record] = [], ...others] = chartSections({
    chart,
    readOnly,
    canPublish,
    onAddVitals,
    onShow: show,
    onUnsaved,
    consultations: props.consultations,
  });
  const groups = [[...(overview ? [overview] : []), ...(props.more ?? []), ...record], ...others];
  const body = useBarHeight();
  // They make the bar higher, and would push away its buttons and what stands below it.
  const isBarWhole = useAllThere(
    awaited(chart.allergyState),
    chart.criticals,
    chart.conditions,
    chart.summary,
    // They tell where somebody is, and so what can be done.
    chart.admissions,
    chart.emergencies,
    ...(props.actionsFrom ? [props.actionsFrom] : []),
  );

  return (
    <>
      <ChartHeader chart={chart} onBack={onBack && leave} later={!isBarWhole}>
        {/* First in the line, which ends at the right: as its words grow, no button moves. */}
        {!isDead && (
          <ConditionPicker
            patientId={patientId}
            condition={chart.patient.condition}
            at={chart.patient.conditionAt}
            findings={findings}
            readOnly={readOnly}
            onEscalate={props.onEscalate}
          />
        )}
        {props.actions}
        {!readOnly && !isDead && patientId && (
          <>
            {RequestConsultation && (
              <Button
                variant="default"
                leftSection={<IconMessageQuestion size={16} />}
                onClick={() => setIsAsking(true)}
              >
                Request consultation
              </Button>
            )}
            {canMeasure && (
              <Button
                variant={props.mainAction ? 'default' : 'filled'}
                leftSection={<IconPlus size={16} />}
                onClick={() => setMeasured('bp')}
              >
                Record vitals
              </Button>
            )}
          </>
        )}
        {props.mainAction}
      </ChartHeader>
      <NotOpenedHere of={[chart.allergies, chart.medicines, chart.results]} />
      {!readOnly && !isDead && patientId && (
        <PatientView
          view="trialAlerts"
          // Until then only their line is kept free: nothing below it moves when they come.
          patientId={isLocated ? patientId : ''}
          department={chart.visit?.ward}
          encounterType={chart.visit?.type}
        />
      )}
      <Tabs
        ref={body}
        className="pd-body"
        data-later={!isBarWhole || undefined}
        classNames={{ list: 'pd-nav', tab: 'pd-tab', panel: 'pd-panel' }}
        orientation="vertical"
        variant="pills"
        value={tab}
        onChange={value => show(value ?? 'overview')}
      >
        <Tabs.List aria-label="Sections of the chart">
          {groups.map(group =>
            group.map(({ id, label }, at) => (
              <Tabs.Tab key={id} value={id} data-first={at === 0 || undefined}>
                {label}
              </Tabs.Tab>
            )),
          )}
        </Tabs.List>
        {groups.flat().map(({ id, draw }) => (
          <Tabs.Panel key={id} value={id}>
            {opened.includes(id) && (own?.[id] ?? draw(onAddVitals))}
          </Tabs.Panel>
        ))}
      </Tabs>
      {measured && (
        <AddVitalsModal
          patient={{ ...chart.patient, _id: patientId }}
          visitLink={visitLink(chart.visit)}
          type={measured}
          onClose={() => setMeasured(undefined)}
          onSaved={onVital}
        />
      )}
      {isAsking && RequestConsultation && (
        <RequestConsultation
          // The row that was opened may be of a visit that is long over.
          patient={{
            ...patient,
            encounterId: chart.visit?.id,
            admissionId: chart.visit?.type === 'inpatient' ? chart.visit.id : undefined,
          }}
          onClose={() => setIsAsking(false)}
          onSuccess={() => {
            setIsAsking(false);
            show('consultations');
          }}
        />
      )}
    </>
  );
}
