import { Button, Group, Text } from '@mantine/core';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { asText } from '#core/kit/answers';
import { today } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { LEAVES_FORM } from '#ui/dialogs/innerForm';
import { useDraft } from '#ui/dialogs/useDraft';
import { PageCard } from '#ui/page/PageCard';
import { saying } from '../services/clinicAnswers';
import { ClinicChoice, ClinicDateInput, ClinicGrid, ClinicTextInput } from '../shared/clinicFields';
import { sexOptions } from './firstVisitForms';
import type { StiClient } from './stiContext';

interface StiRegistrationProps {
  client: StiClient;
  onClose: () => void;
  /** The first visit of the new episode. */
  onOpened: (visitId: string) => void;
}

const NAMED_PLACES = ['other', 'facility', 'department'];

/** Who comes, and why: with that an episode begins, and its first visit. */
export function StiRegistration({ client, onClose, onOpened }: StiRegistrationProps) {
  const { departmentId, enrolmentId, catalogue, record, writes } = client;
  const draft = useDraft({
    first: {
      visitDate: today(),
      sexRecorded: record.defaultSex,
      reasonForVisit: '',
      referredFrom: '',
      referredFromOther: '',
      partnerCardCode: '',
      targetPopulation: '',
      spousesCount: '',
    },
    save: ({ visitDate, ...episode }) =>
      saying(
        departmentWorkspaceService.openStiEpisode(departmentId, enrolmentId, {
          visitDate,
          episode: Object.fromEntries(Object.entries(episode).filter(([, value]) => value !== '')),
        }),
      ),
    ...writes.after<{ visitId?: unknown }>(({ visitId }) => {
      onClose();
      if (visitId) onOpened(asText(visitId));
    }),
  });
  const { values } = draft;
  const field = <Name extends keyof typeof values>(name: Name) => ({
    value: values[name],
    onChange: (value: string | null) => draft.change({ [name]: value ?? '' }),
  });
  const isReferred = values.reasonForVisit === 'referred';
  return (
    <PageCard title="New episode — registration">
      <form onSubmit={draft.submit} noValidate aria-label="New episode">
        <ActionError of={draft} />
        <ClinicGrid>
          <ClinicDateInput label="Visit date" {...field('visitDate')} />
          <ClinicChoice label="Sex" options={sexOptions(catalogue)} {...field('sexRecorded')} />
          <ClinicChoice
            label="Reason for visit"
            options={catalogue.reasonsForVisit}
            {...field('reasonForVisit')}
          />
          {isReferred && (
            <ClinicChoice label="Referred from" options={catalogue.referredFrom} {...field('referredFrom')} />
          )}
          {isReferred && NAMED_PLACES.includes(values.referredFrom) && (
            <ClinicTextInput label="Referred from (name)" {...field('referredFromOther')} />
          )}
          {values.reasonForVisit === 'contact' && (
            <ClinicTextInput
              label="Partner referral card number"
              maxLength={20}
              {...field('partnerCardCode')}
            />
          )}
          <ClinicChoice
            label="Target population"
            options={catalogue.targetPopulations}
            {...field('targetPopulation')}
          />
          <ClinicChoice
            label="Number of spouses"
            options={catalogue.spouseCounts}
            {...field('spousesCount')}
          />
        </ClinicGrid>
        {!record.defaultSex && (
          <Text size="sm" c="dimmed" mt="sm">
            The patient record does not say male or female: ask the client. Transgender is never assumed.
          </Text>
        )}
        <Group gap="xs" mt="md">
          <Button
            type="submit"
            loading={draft.busy}
            disabled={!values.sexRecorded || !values.reasonForVisit || !values.visitDate}
          >
            Open episode
          </Button>
          <Button
            {...LEAVES_FORM}
            variant="default"
            disabled={draft.busy}
            onClick={() => draft.leave(onClose)}
          >
            Cancel
          </Button>
        </Group>
      </form>
    </PageCard>
  );
}
