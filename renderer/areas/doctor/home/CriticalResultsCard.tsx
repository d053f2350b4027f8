import { Button, Skeleton, Text } from '@mantine/core';
import { useState } from 'react';
import { acknowledgeCritical } from '#areas/laboratory/services/criticalResults';
import { externalOrderTrackingService } from '#areas/laboratory/services/externalOrderTrackingService';
import { usePatientAllergies } from '#areas/patients/shared/usePatientAllergies';
import { useWholePatient } from '#areas/patients/shared/useWholePatient';
import { momentText } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { InTurn } from '#ui/data/InTurn';
import { LoadFailed, Oldness } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useAllMixed } from '#ui/data/useAllThere';
import { useSteadyButtons } from '#ui/data/useJustChanged';
import type { LoadedState } from '#ui/data/useLoaded';
import { ReasonDialog } from '#ui/dialogs/ReasonDialog';
import { PageCard } from '#ui/page/PageCard';
import { PatientLine } from '#ui/people/PatientBar';
import { SteadyList } from '#ui/table/SteadyList';
import { doctorDashboardService } from '../services/doctorDashboardService';
import { CriticalResultModal } from './CriticalResultModal';
import { type CriticalResultItem, newestResults, valueText } from './homeRules';
import type { DoctorHome } from './useDoctorHome';

interface CriticalResultsCardProps {
  home: Pick<DoctorHome, 'labCriticals' | 'externalCriticals' | 'imagingCriticals'>;
  onOpenPatient: (item: CriticalResultItem) => void;
}

const acknowledge = (item: CriticalResultItem, note: string): Promise<unknown> =>
  item.source === 'lab'
    ? doctorDashboardService.acknowledgeLabResult(item.patientId, item.id, note)
    : externalOrderTrackingService.ackCritical(item.id, note);

const whenText = ({ resultedAt, timeAgo }: CriticalResultItem) => momentText(resultedAt) || timeAgo;

const tagOf = ({ source, domain }: CriticalResultItem) =>
  source === 'lab' ? 'LAB' : source === 'imaging' ? 'IMG' : `EXT ${domain}`.trim();

/** What somebody has to answer for at once. A source that failed says so: it may hold the worst. */
export function CriticalResultsCard({ home, onOpenPatient }: CriticalResultsCardProps) {
  const { labCriticals, externalCriticals, imagingCriticals } = home;
  const [seen, setSeen] = useState<ReadonlySet<string>>(new Set());
  const [shown, show] = useState<CriticalResultItem>();
  const [signing, sign] = useState<CriticalResultItem>();
  const leaveOut = ({ key }: CriticalResultItem) => setSeen(before => new Set(before).add(key));
  const seeing = useAction(
    async (item: CriticalResultItem) => {
      await acknowledgeCritical({ ...item, source: 'imaging' });
      leaveOut(item);
    },
    { done: false, failed: 'The picture could not be marked as seen.' },
  );
  const acknowledgeOne = (item: CriticalResultItem) =>
    item.source === 'imaging' ? void seeing.run(item) : sign(item);
  const sources = [labCriticals, externalCriticals, imagingCriticals];
  const isLoading = sources.some(({ data, error }) => data === undefined && !error);
  const isInPlace = useAllMixed(...sources);
  const isComplete = sources.every(({ data }) => data !== undefined);
  const items = newestResults([
    ...(labCriticals.data ?? []),
    ...(externalCriticals.data?.items ?? []),
    ...(imagingCriticals.data ?? []),
  ]).filter(({ key }) => !seen.has(key));
  const steady = useSteadyButtons(items);

  return (
    <PageCard
      title="Critical results"
      flush
      tools={items.length > 0 ? <Tag color="critical">{items.length}</Tag> : undefined}
    >
      <SourceState of={labCriticals} what="Critical results of the laboratory could not be loaded." />
      <SourceState of={externalCriticals} what="Critical results of outside providers could not be loaded." />
      <SourceState of={imagingCriticals} what="Critical results of imaging could not be loaded." />
      {externalCriticals.data?.summary && (
        <Text size="xs" c="gray.7" px="md" py="xs">
          {externalCriticals.data.summary}
        </Text>
      )}
      <ActionError of={seeing} />
      {/* The sources answer one after the other, and the newest result stands first. */}
      <InTurn ready={isInPlace} whole={!isLoading} placeholder={<Skeleton height={56} m="md" w="auto" />}>
        {() => (
          <>
            <SteadyList className="dr-list" aria-label="Critical results" growing={isLoading}>
              {items.map(item => {
                const value = valueText(item);
                const line = [
                  item.patientName,
                  item.whose,
                  item.location || item.requestNumber,
                  whenText(item),
                ]
                  .filter(Boolean)
                  .join(' · ');
                return (
                  <li key={item.key} data-critical>
                    <b>
                      {item.name}
                      {value && ` — ${value}`}
                    </b>
                    {item.patientId ? (
                      <button type="button" className="dr-link" onClick={() => onOpenPatient(item)}>
                        {line}
                      </button>
                    ) : (
                      <span className="dr-second">{line}</span>
                    )}
                    <span className="dr-actions">
                      <Button variant="default" size="compact-sm" onClick={() => show(item)}>
                        View Result
                      </Button>
                      <Button
                        variant="light"
                        size="compact-sm"
                        disabled={item.source === 'imaging' && seeing.busy}
                        {...steady(() => acknowledgeOne(item))}
                      >
                        {item.source === 'imaging' ? 'Seen' : 'Acknowledge'}
                      </Button>
                      <Tag>{tagOf(item)}</Tag>
                    </span>
                  </li>
                );
              })}
            </SteadyList>
            {isLoading && <Skeleton height={56} m="md" w="auto" />}
            {items.length === 0 && isComplete && (
              <p className="dr-none">No critical results are waiting for you</p>
            )}
          </>
        )}
      </InTurn>
      {shown && (
        <CriticalResultModal
          item={shown}
          onClose={() => show(undefined)}
          onAcknowledge={item => {
            show(undefined);
            acknowledgeOne(item);
          }}
          onOpenPatient={item => {
            show(undefined);
            onOpenPatient(item);
          }}
        />
      )}
      {signing && (
        <ReasonDialog
          title="Acknowledge this critical result?"
          sub={<Signed of={signing} />}
          message="You confirm that you know of it and take care of what it needs."
          label="Note"
          placeholder="What you do about it"
          required={false}
          confirmLabel="Acknowledge & Sign"
          done="Critical result acknowledged"
          failed="The result could not be acknowledged."
          onConfirm={async note => {
            await acknowledge(signing, note);
            leaveOut(signing);
          }}
          onClose={() => sign(undefined)}
        />
      )}
    </PageCard>
  );
}

/** What is signed for, and whose result it is. */
function Signed({ of: item }: { of: CriticalResultItem }) {
  const patient = useWholePatient({ _id: item.patientId, name: item.patientName });
  const { allergies } = usePatientAllergies(patient);
  return (
    <>
      <b className="dr-signed">{[item.name, valueText(item)].filter(Boolean).join(' ')}</b>
      {item.patientId ? (
        <PatientLine patient={patient} allergies={allergies} />
      ) : (
        [item.patientName || 'Unknown patient', item.whose].filter(Boolean).join(' · ')
      )}
    </>
  );
}

function SourceState({ of: source, what }: { of: LoadedState<unknown>; what: string }) {
  if (source.data !== undefined) return <Oldness from={source} />;
  if (!source.error) return null;
  return <LoadFailed error={source.error} what={what} onRetry={source.reload} busy={source.refreshing} />;
}
