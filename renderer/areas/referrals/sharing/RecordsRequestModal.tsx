import { Checkbox, Radio, Select, Stack, Textarea } from '@mantine/core';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { dataSharingService, type RecordLocation } from '../services/dataSharingService';
import { SHARING_PRESETS } from '../services/historyScope';
import { buildRecordsRequest, recordsRequestRoutes } from './recordAccess';
import '../referrals.css';

export interface RecordsRequestModalProps {
  isOpen: boolean;
  onClose: () => void;
  patientId: string;
  patientName?: string;
  referralId?: string;
  /** The facility that holds the records. */
  defaultFacilityId?: string;
  defaultFacilityName?: string;
  onRequested?: () => void;
}

/** Asks another facility for a patient's records. */
export const RecordsRequestModal = ({ isOpen, ...props }: RecordsRequestModalProps) =>
  isOpen ? <OpenModal {...props} /> : null;

const PRESETS = SHARING_PRESETS.filter(({ key }) => key !== 'custom');

function OpenModal(props: Omit<RecordsRequestModalProps, 'isOpen'>) {
  const { onClose, patientId, patientName, referralId, defaultFacilityId = '', defaultFacilityName } = props;
  // Only the server knows who may pass the request on; without its answer the owner can still be asked.
  const places = useLoaded({
    choice: [patientId],
    load: signal => dataSharingService.getPatientFacilities(patientId, signal),
  });
  const location: RecordLocation = places.data?.find(each => each.facilityId === defaultFacilityId) ?? {
    facilityId: defaultFacilityId,
    name: defaultFacilityName,
  };
  const routes = recordsRequestRoutes(location);
  const isEmergency = (key: string) => routes.find(each => each.key === key)?.emergency === true;
  const draft = useDraft({
    first: { routeKey: 'direct', preset: 'episode', bodyMaps: false, reason: '' },
    check: ({ routeKey, reason }) =>
      isEmergency(routeKey) && !reason.trim() ? { reason: 'Give the emergency reason.' } : {},
    save: form =>
      dataSharingService.requestShare(buildRecordsRequest({ patientId, location, referralId, ...form })),
    done: ({ status }) =>
      status === 'emergency' ? 'Emergency access given for 72 hours' : 'Records requested',
    failed: 'The records could not be requested.',
    onDone: () => {
      onClose();
      props.onRequested?.();
    },
  });
  const emergency = isEmergency(draft.values.routeKey);
  return (
    <FormDialog
      title={`Request records from ${location.name ?? 'another facility'}`}
      sub={patientName}
      draft={draft}
      submit={emergency ? 'Take emergency access' : 'Send request'}
      danger={emergency}
      onClose={onClose}
    >
      <Stack gap="md" mb="md">
        <Radio.Group label="How" {...draft.field('routeKey')}>
          <Stack gap="xs" mt={4}>
            {routes.map(({ key, label, help }) => (
              <Radio key={key} value={key} label={label} description={help} />
            ))}
          </Stack>
        </Radio.Group>
        {!emergency && (
          <>
            <Select
              label="What you need"
              allowDeselect={false}
              data={PRESETS.map(({ key, label }) => ({ value: key, label }))}
              inputWrapperOrder={['label', 'input', 'description', 'error']}
              description={PRESETS.find(({ key }) => key === draft.values.preset)?.help}
              {...draft.field('preset')}
            />
            <Checkbox label="Body maps too" {...draft.tick('bodyMaps')} />
          </>
        )}
        <Textarea
          label={emergency ? 'Emergency reason' : 'Reason'}
          withAsterisk={emergency}
          autosize
          minRows={2}
          maxRows={6}
          {...draft.field('reason')}
        />
      </Stack>
    </FormDialog>
  );
}
