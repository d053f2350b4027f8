/*
 * Shows an alert with the transfusion reactions of one patient or, without a patient, of everybody
 * lately. It loads the issue records, lets reactionsIn choose and order them, and lists what
 * remains. A failed load is said openly, because an absent alert reads as "no reactions".
 */
import { Alert } from '@mantine/core';
import { asText, idOf } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { LoadFailed } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import { type BloodIssueRecord, bloodBankService } from '../../services/bloodBankService';
import { fromBloodComponentCode, fromBloodGroupCode } from '../../vocabulary';
import { reactionsIn } from './reactionRules';

interface BloodReactionsProps {
  /** Those of one patient, however old; without it those of everybody in the last days. */
  patientId?: string;
}

/**
 * Names a bag by number, blood group and component; parts without text are left out, so no double
 * spaces arise.
 */
const bagOf = ({ bloodUnit }: BloodIssueRecord): string =>
  [
    asText(bloodUnit?.unitNumber),
    fromBloodGroupCode(asText(bloodUnit?.bloodGroup)),
    fromBloodComponentCode(asText(bloodUnit?.component)),
  ]
    .filter(Boolean)
    .join(' ');

/** Who did not tolerate which blood: whoever gives them the next bag has to know. */
export function BloodReactions({ patientId }: BloodReactionsProps) {
  const records = useLoaded({
    choice: [patientId ?? ''],
    // The service is asked for the issue records without naming the patient; the choice is made
    // here, on the device.
    load: async signal => reactionsIn(await bloodBankService.getIssueRecords(signal), patientId),
    changes: ['bloodIssueRecords'],
  });
  // This has to come before the check for an empty list, which would otherwise hide the failure.
  // If records are held in spite of an error, they go on being shown.
  if (records.error && !records.data)
    return (
      <PageCard flush>
        <LoadFailed
          error={records.error}
          what="Whether there were transfusion reactions could not be loaded."
          onRetry={() => void records.reload()}
          busy={records.loading}
        />
      </PageCard>
    );
  // Covers both no reactions and nothing loaded yet: the page shows no box in either case.
  if (!records.data?.length) return null;
  // The patient's name is put before the bag only in the list of everybody; on one patient's page
  // it would repeat itself in each row.
  return (
    <Alert role="alert" color="critical" mb="md" title="Transfusion reaction">
      <Rows label="Transfusion reactions" rows={records.data} pageSize={3}>
        {record => (
          <Row
            key={idOf(record)}
            title={
              patientId
                ? bagOf(record)
                : `${asText(record.transfusionRequest?.patientNameSnapshot)} · ${bagOf(record)}`
            }
            detail={[
              asText(record.adverseReactionNotes).replaceAll('\n', ' · '),
              formatDateTime(record.adverseReactionAt, 'short', ''),
            ]
              .filter(Boolean)
              .join(' · ')}
          />
        )}
      </Rows>
    </Alert>
  );
}
