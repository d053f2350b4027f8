/*
 * Shows two cards, the person's own profile and the contact details of their facility, over one
 * shared form from useProfileForm. That hook supplies the loaded data, the edits, the problems and
 * the outcome of a save; the components here draw them and hand changes back. The cards load
 * separately, so one can fail while the other stays usable. An address that waits for its code
 * opens the verification dialog on top.
 */
import { Button, FileButton, Group, SimpleGrid, TagsInput, Text, Textarea, TextInput } from '@mantine/core';
import { IconCircleCheck } from '@tabler/icons-react';
import { useEffect, useRef } from 'react';
import { LANGUAGES } from '#areas/patients/shared/languages';
import { getFacilityName } from '#core/session/sessionStore';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useInSight } from '#ui/data/useInSight';
import { PageCard } from '#ui/page/PageCard';
import { StoredAvatar } from '#ui/people/StoredAvatar';
import { ContactFields } from './ContactFields';
import { EmailVerificationModal } from './EmailVerificationModal';
import type { StaffProfileForm } from './profileRules';
import { type ProfileFormOptions, useProfileForm } from './useProfileForm';
import '../user-settings.css';

/**
 * All options except the subtitle are passed on to useProfileForm unchanged.
 */
interface ProfileCredentialsPanelProps extends ProfileFormOptions {
  subtitle?: string;
}

/**
 * Suggestions rather than a closed list: TagsInput also accepts a language that is not among them.
 */
const LANGUAGE_NAMES = LANGUAGES.map(({ name }) => name);

/** The settings tab with what others see of a member of staff, and how the facility is reached. */
export function ProfileCredentialsPanel({ subtitle, ...options }: ProfileCredentialsPanelProps) {
  const form = useProfileForm(options);
  const { profile, contacts } = form;
  const facility = getFacilityName();
  // When both are set, the error is the one shown.
  const outcome = form.error || form.done;
  // The message stands below both cards and can be out of sight when it appears; this ref marks
  // the paragraph to bring into view.
  const place = useInSight<HTMLParagraphElement>(outcome);
  const cards = useRef<HTMLDivElement>(null);
  // Taken out of the form so that the effect depends on the problems alone and not on every other
  // change to the form.
  const { problems } = form;
  // Has to be an effect: the inputs carry aria-invalid only after the render that shows their
  // errors. querySelector returns the first match in document order, so with a bad name and a bad
  // address the name gets the focus.
  useEffect(() => {
    if (Object.keys(problems).length > 0)
      cards.current?.querySelector<HTMLElement>('[aria-invalid="true"]')?.focus();
  }, [problems]);
  return (
    <div ref={cards} className="us-cards">
      <PageCard title="Profile">
        <Text className="us-about" size="sm" c="dimmed" mb="md">
          {subtitle ?? 'How you appear to colleagues and patients.'}
        </Text>
        <Loaded from={form.loaded} failed="Your profile could not be loaded.">
          {() => profile.edited && <ProfileFields form={form} values={profile.edited} />}
        </Loaded>
      </PageCard>
      {!form.loadedContacts.waiting && (
        <PageCard title="Facility contact details">
          <Text className="us-about" size="sm" c="dimmed" mb="md">
            How patients and other facilities reach {facility || 'your facility'}.
          </Text>
          <Loaded from={form.loadedContacts} failed="The contact details could not be loaded.">
            {() => contacts.edited && <ContactFields values={contacts.edited} onChange={contacts.change} />}
          </Loaded>
        </PageCard>
      )}
      {outcome && (
        <Text
          ref={place}
          className="ui-in-sight"
          role={form.error ? 'alert' : 'status'}
          size="sm"
          c={form.error ? 'red.7' : 'green.8'}
        >
          {outcome}
        </Text>
      )}
      {form.verifying && (
        <EmailVerificationModal
          email={form.verifying}
          onVerified={form.markVerified}
          onClose={() => form.verify(undefined)}
        />
      )}
    </div>
  );
}

interface ProfileFieldsProps {
  form: ReturnType<typeof useProfileForm>;
  /**
   * The edited profile, handed over apart from the form because the panel has already made sure
   * that it exists.
   */
  values: StaffProfileForm;
}

function ProfileFields({ form, values }: ProfileFieldsProps) {
  const { profile, problems, saving } = form;
  // Languages are a list and have an input of their own, so the helper below cannot be called for
  // them.
  type TextField = Exclude<keyof StaffProfileForm, 'languages'>;
  // Builds the props that the text inputs share. For example, text('email', 'Email') reads
  // values.email and problems.email, and typing calls profile.change with { email: … }.
  const text = (name: TextField, label: string) => ({
    label,
    value: values[name],
    error: problems[name],
    onChange: (event: { currentTarget: { value: string } }) =>
      profile.change({ [name]: event.currentTarget.value }),
  });
  // Empty when nothing is saved or the account has no address.
  const savedEmail = profile.saved?.email ?? '';
  // Being verified is a property of the saved address. Once somebody types a different one, the
  // state disappears, since it would say nothing about the new text; typing the saved address
  // again brings it back. An empty saved address has no state at all.
  const emailIsSaved = values.email === savedEmail && savedEmail !== '';
  return (
    <>
      <Group mb="lg">
        <StoredAvatar name={values.fullName || '?'} src={form.picture} size={64} />
        <FileButton
          accept="image/png,image/jpeg,image/webp"
          disabled={saving}
          onChange={file => file && form.choosePicture(file)}
        >
          {props => (
            <Button variant="default" {...props}>
              {form.picture ? 'Change picture' : 'Add a picture'}
            </Button>
          )}
        </FileButton>
        {form.picture && (
          <Button variant="subtle" color="gray" disabled={saving} onClick={form.removePicture}>
            Remove
          </Button>
        )}
      </Group>
      <SimpleGrid cols={{ base: 1, '560px': 2 }} type="container" spacing="md">
        <TextInput {...text('title', 'Title')} placeholder="Dr" />
        <TextInput {...text('fullName', 'Full name')} autoComplete="name" />
        <TextInput {...text('username', 'Username')} autoComplete="username" />
        <TextInput
          {...text('email', 'Email')}
          type="email"
          autoComplete="email"
          inputWrapperOrder={['label', 'input', 'error', 'description']}
          description={emailIsSaved && <EmailState form={form} email={savedEmail} />}
        />
        <TextInput {...text('phone', 'Phone')} type="tel" autoComplete="tel" />
        <TagsInput
          label="Languages"
          data={LANGUAGE_NAMES}
          limit={20}
          maxDropdownHeight={240}
          placeholder={values.languages.length ? '' : 'Samoan, English'}
          value={values.languages}
          onChange={languages => profile.change({ languages })}
        />
      </SimpleGrid>
      <Textarea {...text('professionalSummary', 'Professional summary')} autosize minRows={3} mt="md" />
    </>
  );
}

/**
 * Gets the saved address, so the dialog opened from here names the one on the account. The panel
 * shows that dialog for as long as form.verifying holds an address, and closing it passes
 * undefined to the same verify.
 */
function EmailState({ form, email }: Pick<ProfileFieldsProps, 'form'> & { email: string }) {
  if (form.isVerified) {
    return (
      <span className="us-verified">
        <IconCircleCheck size={14} aria-hidden="true" /> Verified
      </span>
    );
  }
  return (
    <span className="us-verified">
      <Tag color="warning">Not verified</Tag>
      <Button variant="subtle" size="compact-xs" onClick={() => form.verify(email)}>
        Enter the code
      </Button>
    </span>
  );
}
