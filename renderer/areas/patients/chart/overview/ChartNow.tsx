import { Button } from '@mantine/core';
import {
  HELD_AT_PHARMACY,
  isHeldAtPharmacy,
  medicineCounts,
  medicinesByState,
} from '#areas/pharmacy/services/currentMedicines';
import type { MedicationOrder } from '#areas/pharmacy/services/medicationOrdersService';
import { medicineFactsOf, medicineText } from '#core/clinical/medicineFacts';
import { asText, type Fields, firstOf } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { MedicineLine } from '#ui/clinical/MedicineLine';
import { Loaded } from '#ui/data/Loaded';
import { PageCard } from '#ui/page/PageCard';
import { labResultFlag } from '../../timeline/labFlags';
import { medicationListText } from '../clinicalTexts';
import { NoteSectionsView } from '../notes/NoteSectionsView';
import type { PatientChartData } from '../usePatientChart';
import { latestResults, resultTimeOf } from './latestResults';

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
  const facts = new Map(orders.map(medicineFactsOf).map(each => [medicineText(each), each]));
  return [...facts].sort(([a], [b]) => a.localeCompare(b));
}

function MedicinesNow({ chart, onShow }: ChartNowProps) {
  const { medicines } = chart;
  const states = medicines.data && medicinesByState(medicines.data);
  return (
    <PageCard
      title="Current medicines"
      tools={<More onClick={() => onShow('medicines')}>All medicines</More>}
    >
      <Loaded from={medicines} failed="The medicines could not be loaded." empty="No medicines prescribed">
        {orders => {
          const { current, paused, past } = states ?? medicinesByState(orders);
          const earlier = medicationListText({ orders: past });
          return (
            <>
              {current.length === 0 && <p className="pd-quiet">No current medicines</p>}
              <ul className="pd-now">
                {distinctMedicines(current.filter(order => !isHeldAtPharmacy(order))).map(([text, facts]) => (
                  <li key={text}>
                    <MedicineLine of={facts} />
                  </li>
                ))}
                {distinctMedicines(current.filter(isHeldAtPharmacy)).map(([text, facts]) => (
                  <li key={text}>
                    <Tag color="warning">{HELD_AT_PHARMACY}</Tag> <MedicineLine of={facts} />
                  </li>
                ))}
                {distinctMedicines(paused).map(([text, facts]) => (
                  <li key={text}>
                    <Tag color="warning">Paused</Tag> <MedicineLine of={facts} quiet />
                  </li>
                ))}
              </ul>
              <p className="pd-quiet">
                {medicineCounts({ current, paused, past })}
                {earlier && ` · earlier: ${earlier}`}
              </p>
            </>
          );
        }}
      </Loaded>
    </PageCard>
  );
}

function Result({ of: result }: { of: Fields }) {
  const flag = labResultFlag(result);
  return (
    <li data-critical={flag.critical || undefined}>
      <span>{asText(firstOf(result.testName, result.name)) || 'Laboratory test'}</span>
      <b>
        {flag.value || 'No value'}
        {flag.unit && `\u00a0${flag.unit}`}
      </b>
      <span>
        {flag.abnormal && (
          <Tag color={flag.critical ? 'critical' : 'urgent'}>
            {flag.label.toLowerCase().replace(/^./, letter => letter.toUpperCase())}
          </Tag>
        )}
      </span>
      <small>{flag.range && `Range ${flag.range}`}</small>
    </li>
  );
}

function ResultsNow({ chart, onShow }: ChartNowProps) {
  return (
    <PageCard title="Latest results" tools={<More onClick={() => onShow('history')}>All results</More>}>
      <Loaded from={chart.results} failed="The results could not be loaded." empty="No results">
        {rows => {
          const { shown, hidden } = latestResults(rows);
          const at = formatDateTime(resultTimeOf(shown[0] ?? {}), 'short', 'Date unknown');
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
