import { Alert, Button, Checkbox, FileButton, SimpleGrid, Textarea, Title } from '@mantine/core';
import { IconCamera } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { ActionError } from '#ui/data/ActionError';
import { LoadFailed } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { useFileAddress } from '#ui/files/useFileAddress';
import { AddressMapField } from '#ui/inputs/AddressMapField';
import type { AddressChange } from '#ui/inputs/mapPlaceRules';
import { PersonAvatar } from '#ui/people/PersonAvatar';
import { LanguagePicker } from '../../identity/LanguagePicker';
import { AllergiesInput } from '../../shared/CommonAllergensDatalist';
import { CodedDiagnosisListInput } from '../../shared/DiagnosisMultiSelect';
import { PatientPicture } from '../../shared/PatientPicture';
import type { ProfilePatientView } from '../profileView';
import { EDIT_SECTIONS, type EditField, HEALTH_FIELDS } from './editFields';
import { maySetCondition, type PatientEditForm } from './editRules';
import { ProfileEditField } from './ProfileEditField';
import { useEditPatient } from './useEditPatient';

interface EditPatientDialogProps {
  patientId: string;
  view: ProfilePatientView;
  user: StoredSessionUser;
  /** Without names, identity and health. */
  contactOnly?: boolean;
  onClose: () => void;
  onSaved: (saved: Partial<PatientEditForm>) => void;
}

const PHOTO_WAITS =
  'You’re offline — this photo is saved locally and will upload automatically once you’re back online.';

const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="pfp-edit-section">
    <Title order={3} mb="sm">
      {title}
    </Title>
    {children}
  </section>
);

/** Changes what the record says of a patient; only what is changed is saved. */
export function EditPatientDialog(props: EditPatientDialogProps) {
  const { patientId, view, user, contactOnly = false, onClose, onSaved } = props;
  const canSetCondition = maySetCondition(user);
  const edit = useEditPatient({ patientId, view, canSetCondition, onSaved });
  const { form, setField, problem, conditions, allergies, save } = edit;
  const place = (at: AddressChange) => {
    setField('address', at.address);
    if (at.village) setField('village', at.village);
    // Typed over, an address says nothing of where it lies: the coordinates stay as they are.
    if (at.latitude === null || at.longitude === null) return;
    setField('lat', String(at.latitude));
    setField('long', String(at.longitude));
    setField('regionCode', at.regionCode ?? '');
    setField('districtCode', at.districtCode ?? '');
  };
  const field = ({ field: name, ...kind }: EditField) =>
    name === 'address' ? (
      <AddressMapField key={name} value={form.address} onChange={place} />
    ) : (
      <ProfileEditField
        key={name}
        {...kind}
        field={name}
        value={form[name]}
        onChange={setField}
        error={problem?.field === name ? problem.message : undefined}
        {...(name === 'condition' && !canSetCondition && { disabled: true, hint: 'doctors only' })}
      />
    );
  return (
    <Dialog
      title="Edit patient"
      sub={view.name}
      size={920}
      onClose={onClose}
      onSubmit={() => save.run()}
      busy={save.busy}
      unsaved={edit.isChanged}
      foot={leave => (
        <>
          <Button variant="default" onClick={leave} disabled={save.busy}>
            Cancel
          </Button>
          <Button type="submit" loading={save.busy} disabled={!edit.isChanged}>
            Save changes
          </Button>
        </>
      )}
    >
      <ActionError of={save} />
      {edit.waitingPhoto && !edit.photo && (
        <Alert color="warning" mb="md">
          {PHOTO_WAITS}
        </Alert>
      )}
      {!contactOnly && (
        <Photo view={view} photo={edit.photo} waiting={edit.waitingPhoto?.dataUrl} onPhoto={edit.setPhoto} />
      )}
      {EDIT_SECTIONS.filter(({ isContact }) => isContact || !contactOnly).map(({ title, fields }) => (
        <Section key={title} title={title}>
          <SimpleGrid cols={3} spacing="sm">
            {fields.map(field)}
            {title === 'Person' && <LanguagePicker value={form.preferredLanguage} onChange={setField} />}
          </SimpleGrid>
          {title === 'Person' && (
            <div className="pfp-edit-flags">
              <Checkbox
                label="The date of birth is estimated"
                checked={form.dateOfBirthEstimated}
                onChange={event => setField('dateOfBirthEstimated', event.currentTarget.checked)}
              />
              <Checkbox
                label="Unknown patient"
                checked={form.isUnknownPatient}
                onChange={event => setField('isUnknownPatient', event.currentTarget.checked)}
              />
            </div>
          )}
          {title === 'Person' && form.isUnknownPatient && (
            <Textarea
              mt="sm"
              label="What is known of the unknown patient"
              autosize
              minRows={2}
              value={form.unknownPatientNotes}
              onChange={event => setField('unknownPatientNotes', event.currentTarget.value)}
            />
          )}
        </Section>
      ))}
      {!contactOnly && (
        <Section title="Health">
          <SimpleGrid cols={2} spacing="sm">
            {HEALTH_FIELDS.map(field)}
            <ListField of={allergies.loaded} what="The allergies">
              <AllergiesInput
                label="Allergies"
                value={allergies.value}
                onChange={allergies.set}
                disabled={!allergies.loaded.data}
              />
            </ListField>
            <ListField of={conditions.loaded} what="The chronic conditions">
              <CodedDiagnosisListInput
                label="Chronic conditions"
                value={conditions.value}
                onChange={conditions.set}
                disabled={!conditions.loaded.data}
              />
            </ListField>
          </SimpleGrid>
        </Section>
      )}
    </Dialog>
  );
}

interface ListFieldProps {
  of: LoadedState<unknown>;
  what: string;
  children: ReactNode;
}

/** A list that could not be loaded stays as it is, whatever else is saved. */
function ListField({ of, what, children }: ListFieldProps) {
  if (of.data !== undefined || !of.error) return <div>{children}</div>;
  return (
    <LoadFailed
      what={`${what} could not be loaded and stay as they are.`}
      error={of.error}
      onRetry={of.reload}
      busy={of.loading}
    />
  );
}

interface PhotoProps {
  view: ProfilePatientView;
  photo: File | null;
  waiting?: string;
  onPhoto: (photo: File | null) => void;
}

function Photo({ view, photo, waiting, onPhoto }: PhotoProps) {
  const fresh = useFileAddress(photo) ?? waiting;
  const name = view.name || 'Unknown patient';
  return (
    <div className="pfp-edit-photo">
      {fresh ? (
        <PersonAvatar name={name} picture={fresh} size={56} />
      ) : (
        <PatientPicture name={name} photo={view.profilePhoto} size={56} />
      )}
      <FileButton accept="image/png,image/jpeg,image/webp" onChange={onPhoto}>
        {button => (
          <Button {...button} size="xs" variant="default" leftSection={<IconCamera size={14} />}>
            {fresh || view.profilePhoto ? 'Change photo' : 'Add photo'}
          </Button>
        )}
      </FileButton>
    </div>
  );
}
