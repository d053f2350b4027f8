import { ActionIcon, Button } from '@mantine/core';
import { IconDots } from '@tabler/icons-react';
import { useState } from 'react';
import { asAmended } from '#areas/laboratory/services/amendments';
import { imagingRequestsService } from '#areas/laboratory/services/imagingRequestsService';
import { isCriticalFlag, type LabResult } from '#areas/laboratory/services/labResult';
import {
  HELD_AT_PHARMACY,
  isHeldAtPharmacy,
  medicineCounts,
  medicinesByState,
  missingApproval,
} from '#areas/pharmacy/services/currentMedicines';
import type { MedicationOrder } from '#areas/pharmacy/services/medicationOrdersService';
import { type MedicineFacts, medicineFactsOf, medicineText } from '#core/clinical/medicineFacts';
import { asText, firstOf, idOf } from '#core/kit/answers';
import { formatDateTime, formatDay } from '#core/kit/dates';
import { isRefusedEntry } from '#core/offline/localIds';
import { Tag } from '#ui/badges/Tag';
import { MedicineLine } from '#ui/clinical/MedicineLine';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { type OpenMenu, RowMenu } from '#ui/table/RowMenu';
import { keyOf } from '../../shared/cards/cardVocabulary';
import { imagingName } from '../../shared/cards/ImagingRequestCard';
import { GivenInTheatre } from '../../shared/medicines/GivenInTheatre';
import { isLeftFromWard } from '../../shared/medicines/leftFromWard';
import { MedicineNotes } from '../../shared/medicines/MedicineNotes';
import { useGivenInTheatre } from '../../shared/medicines/useGivenInTheatre';
import { useMedicineSteps } from '../../shared/medicines/useMedicineSteps';
import { CriticalResultList } from '../../shared/results/CriticalResults';
import { isAbnormalFlag, resultFlag, resultValue } from '../../shared/results/resultTexts';
import { medicationListText } from '../clinicalTexts';
import { NoteSectionsView } from '../notes/NoteSectionsView';
import type { PatientChartData } from '../usePatientChart';
import { imageReportedAt, imagesWithFindings, latestResults } from './latestResults';

interface ChartNowProps {
  chart: PatientChartData;
  /** Opens a section of the chart. */
  onShow: (section: string) => void;
}

const More = ({ onClick, children }: { onClick: () => void; children: string }) => (
  <Button size="xs" variant="subtle" onClick={onClick}>
    {children}
  </Button>
);

/** Each medicine once, by name: it may have been ordered again. */
function distinctMedicines(orders: readonly MedicationOrder[]) {
  const found = new Map<string, { facts: MedicineFacts; own: MedicationOrder[] }>();
  for (const order of orders) {
    const facts = medicineFactsOf(order);
    const text = medicineText(facts);
    found.set(text, { facts, own: [...(found.get(text)?.own ?? []), order] });
  }
  return [...found].sort(([a], [b]) => a.localeCompare(b));
}

const FROM_WARD = 'From the ward, not ended';

function MedicinesNow({ chart, onShow }: ChartNowProps) {
  const { medicines, safety, admissions } = chart;
  const steps = useMedicineSteps(chart.name, medicines);
  const operations = useGivenInTheatre(chart.patientId);
  const [menu, setMenu] = useState<OpenMenu>();
  /** One order has its steps here; of several of one medicine the whole list shows which is which. */
  const stepsOf = (text: string, [order, ...others]: readonly MedicationOrder[]) => {
    if (!order) return null;
    if (others.length > 0)
      return <Tag color="warning">Ordered {others.length === 1 ? 'twice' : 'repeatedly'}</Tag>;
    const next = steps.table.next(order);
    const actions = steps.table.actions(order);
    return (
      <span className="pd-steps">
        {next && (
          <Button size="compact-xs" variant="default" disabled={next.disabled} onClick={next.onClick}>
            {next.label}
          </Button>
        )}
        {actions.length > 0 && (
          <ActionIcon
            size="sm"
            variant="subtle"
            color="gray"
            aria-label={`Actions for ${text}`}
            onClick={event => setMenu({ button: event.currentTarget, actions })}
          >
            <IconDots size={16} />
          </ActionIcon>
        )}
      </span>
    );
  };
  const states = medicines.data && medicinesByState(medicines.data);
  return (
    <PageCard
      title="Current medicines"
      tools={<More onClick={() => onShow('medicines')}>All medicines</More>}
    >
      <ActionError of={steps} />
      {steps.dialog}
      <RowMenu open={menu} onClose={() => setMenu(undefined)} />
      <GivenInTheatre patientId={chart.patientId} />
      <Loaded
        from={medicines}
        also={[operations]}
        failed="The medicines could not be loaded."
        empty="No medicines prescribed"
      >
        {orders => {
          const { current: open, paused, past: over } = states ?? medicinesByState(orders);
          const refused = over.filter(isRefusedEntry);
          const past = over.filter(order => !refused.includes(order));
          const left = open.filter(order => isLeftFromWard(order, admissions.data ?? []));
          const current = open.filter(order => !left.includes(order));
          const earlier = medicationListText({ orders: past });
          return (
            <>
              {current.length === 0 && <p className="pd-quiet">No current medicines</p>}
              <ul className="pd-now">
                {[
                  ['', refused] as const,
                  ['', current.filter(order => !isHeldAtPharmacy(order))] as const,
                  [HELD_AT_PHARMACY, current.filter(isHeldAtPharmacy)] as const,
                  ['Paused', paused] as const,
                  [FROM_WARD, left] as const,
                ].flatMap(([state, group]) =>
                  distinctMedicines(group).map(([text, { facts, own }]) => (
                    <li key={`${state} ${group === refused} ${text}`}>
                      {stepsOf(facts.name || text, own)}
                      {state && <Tag color="warning">{state}</Tag>}{' '}
                      {own.map(missingApproval).find(Boolean) && (
                        <Tag color="warning">{own.map(missingApproval).find(Boolean)}</Tag>
                      )}{' '}
                      <MedicineLine of={facts} quiet={group === paused || group === left} />
                      <MedicineNotes orders={own} safety={safety} />
                    </li>
                  )),
                )}
              </ul>
              {!medicines.onlyOwn && (
                <p className="pd-quiet">
                  {medicineCounts({ current, paused, past })}
                  {left.length > 0 && ` · ${left.length} from the ward, not ended`}
                  {earlier && ` · earlier: ${earlier}`}
                </p>
              )}
            </>
          );
        }}
      </Loaded>
    </PageCard>
  );
}

function Result({ of: result }: { of: LabResult }) {
  const { flag, referenceRange } = result;
  return (
    <li data-critical={isCriticalFlag(flag) || undefined}>
      <span>{result.testName || 'Laboratory test'}</span>
      <b>{resultValue(result) || 'No value'}</b>
      <span>{isAbnormalFlag(flag) && <resultFlag.Badge of={flag} />}</span>
      <small>{referenceRange && `Range ${referenceRange}`}</small>
    </li>
  );
}

/** Below the laboratory's: most patients have none, and nothing moves when they come. */
function ImagesNow({ chart: { patientId, criticals } }: Pick<ChartNowProps, 'chart'>) {
  const requests = useLoaded({
    choice: [patientId],
    load: signal => imagingRequestsService.getPatientRequests(patientId, signal),
    changes: ['imaging-requests'],
  });
  return (
    <Loaded
      from={requests}
      also={[criticals]}
      failed="The imaging reports could not be loaded."
      skeleton={false}
    >
      {rows => {
        const found = imagesWithFindings(rows, criticals.data?.open ?? []);
        if (found.length === 0) return null;
        return (
          <ul className="pd-results" aria-label="Imaging with findings">
            {found.map(request => (
              <li key={idOf(request)}>
                <span>{imagingName(request)}</span>
                <resultFlag.Badge of={keyOf(request.resultStatus)} />
                <small>{asAmended(asText(firstOf(request.impression, request.findings)))}</small>
                <small>{formatDay(imageReportedAt(request), 'short', '')}</small>
              </li>
            ))}
          </ul>
        );
      }}
    </Loaded>
  );
}

function ResultsNow({ chart, onShow }: ChartNowProps) {
  const reported = chart.results.data ?? [];
  // Those whose report was not sent yet are in no other list.
  const criticals = (chart.criticals.data?.open ?? []).filter(
    ({ name, value }) => !reported.some(each => each.testName === name && value.startsWith(each.value)),
  );
  return (
    <PageCard title="Latest results" tools={<More onClick={() => onShow('labs')}>All results</More>}>
      {criticals.length > 0 && <CriticalResultList results={criticals} />}
      <Loaded
        from={chart.results}
        failed="The results could not be loaded."
        empty={`No ${criticals.length > 0 ? 'other ' : ''}laboratory reports. "All results" also shows what was not reported yet.`}
      >
        {rows => {
          const { shown, hidden } = latestResults(rows);
          const at = formatDateTime(shown[0]?.resultedAt, 'short', 'Date unknown');
          return (
            <>
              <ul className="pd-results">
                {shown.map((result, place) => (
                  // biome-ignore lint/suspicious/noArrayIndexKey: one test may have been made twice
                  <Result key={place} of={result} />
                ))}
              </ul>
              <p className="pd-quiet">
                {at}
                {hidden > 0 && ` · ${hidden} more of that day, all normal`}
              </p>
            </>
          );
        }}
      </Loaded>
      <ImagesNow chart={chart} />
    </PageCard>
  );
}

const RECENT_NOTES = 2;

function NotesNow({ chart, onShow }: ChartNowProps) {
  return (
    <PageCard title="Latest notes" tools={<More onClick={() => onShow('notes')}>All notes</More>}>
      <Loaded
        from={chart.notes}
        failed="The notes could not be loaded."
        isEmpty={({ rows }) => rows.length === 0}
        empty="No notes yet"
      >
        {({ rows }) => (
          <ul className="pd-now">
            {rows.slice(0, RECENT_NOTES).map(note => (
              <li key={note._id}>
                <p className="pd-quiet">
                  {[formatDateTime(note.createdAt, 'short', '--'), note.authorName]
                    .filter(Boolean)
                    .join(' · ')}
                </p>
                <NoteSectionsView text={note.note} />
              </li>
            ))}
          </ul>
        )}
      </Loaded>
    </PageCard>
  );
}

/** What is given, found and thought now: enough for most visits to the bedside. */
export const ChartNow = (props: ChartNowProps) => (
  <div className="pd-columns">
    <MedicinesNow {...props} />
    <ResultsNow {...props} />
    <NotesNow {...props} />
  </div>
);
