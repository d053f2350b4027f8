import { Button, FileButton, Group, SimpleGrid, Text, TextInput } from '@mantine/core';
import { type ReactNode, useEffect, useState } from 'react';
import { asText, firstOf, recordOf } from '#core/kit/answers';
import { lisAuthService } from '#core/lab/labSignIn';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { LoadFailed, Oldness } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { useStoredPicture } from '#ui/documents/viewer/useStoredPicture';
import { PageCard } from '#ui/page/PageCard';
import { SettingsOutcome } from '#ui/settings/SettingsOutcome';
import { changedFields } from '#ui/settings/useEdits';
import type { OnBar } from '#ui/settings/useSettingsBar';
import { useSettingsForm } from '#ui/settings/useSettingsForm';
import { type LabProfile, type ProfileNames, profileInitials, profileOf } from './settingsRules';
import './settings.css';

interface LabProfilePanelProps {
  onBar?: OnBar;
  onUserUpdate?: (fields: Partial<StoredSessionUser>) => void;
}

/** The names, and what becomes of the picture: a new one, none, or as it was. */
interface ProfileForm extends ProfileNames {
  photo: File | 'none' | null;
}

const formOf = ({ firstName, lastName, username }: ProfileNames): ProfileForm => ({
  ...{ firstName, lastName, username },
  photo: null,
});

/** How somebody appears to their colleagues in the laboratory. */
export function LabProfilePanel({ onBar, onUserUpdate }: LabProfilePanelProps) {
  const loaded = useLoaded({ load: async () => profileOf(await lisAuthService.getProfile()) });
  const [picture, setPicture] = useState<string>();
  const saved = loaded.data;
  const address = picture ?? saved?.avatarUrl ?? '';

  const savePhoto = async (photo: ProfileForm['photo']) => {
    if (!photo) return;
    const answer =
      photo === 'none' ? await lisAuthService.deleteAvatar() : await lisAuthService.uploadAvatar(photo);
    const { avatarUrl, url } = photo === 'none' ? {} : (recordOf(answer) ?? {});
    const avatar = asText(firstOf(avatarUrl, url));
    setPicture(avatar);
    onUserUpdate?.({ avatar });
  };
  const form = useSettingsForm<ProfileForm>({
    onBar,
    loaded,
    form: saved && formOf(saved),
    save: async sent => {
      const { photo, ...names } = sent;
      const before = form.saved ?? formOf({ firstName: '', lastName: '', username: '' });
      if (changedFields(before, names).length > 0) {
        await lisAuthService.updateProfile(names);
        const name = `${names.firstName} ${names.lastName}`.trim();
        onUserUpdate?.({ ...names, name });
      }
      await savePhoto(photo);
      return { ...sent, photo: null };
    },
    failed: 'Failed to save profile.',
  });
  if (loaded.loading) return <Text role="status">Loading profile…</Text>;
  if (!saved || !form.edited)
    return <LoadFailed error={loaded.error} what="Failed to load profile." onRetry={loaded.reload} />;
  return (
    <ProfileCard
      profile={{ ...saved, ...form.edited }}
      photo={form.edited.photo}
      address={address}
      locked={form.locked}
      change={form.change}
      copy={<Oldness from={loaded} />}
      outcome={<SettingsOutcome of={form} failed="Failed to load profile." saved="Profile saved." />}
    />
  );
}

interface ProfileCardProps {
  profile: LabProfile;
  photo: ProfileForm['photo'];
  address: string;
  locked: boolean;
  change: (fields: Partial<ProfileForm>) => void;
  /** Says so where this is an old copy. */
  copy: ReactNode;
  outcome: ReactNode;
}

function ProfileCard({ profile, photo, address, locked, change, copy, outcome }: ProfileCardProps) {
  const [problem, setProblem] = useState('');
  const [preview, setPreview] = useState('');
  const stored = useStoredPicture(photo === 'none' ? '' : address).address;
  useEffect(() => {
    if (!(photo instanceof File)) return;
    const made = URL.createObjectURL(photo);
    setPreview(made);
    return () => URL.revokeObjectURL(made);
  }, [photo]);
  const shown = photo instanceof File ? preview : photo === 'none' ? '' : stored;
  const choose = (file: File | null) => {
    if (!file) return;
    const isPicture = file.type.startsWith('image/');
    setProblem(isPicture ? '' : 'Please choose an image file.');
    if (isPicture) change({ photo: file });
  };
  const text = (name: keyof ProfileNames, label: string) => ({
    label,
    value: profile[name],
    disabled: locked,
    onChange: (event: { currentTarget: { value: string } }) => change({ [name]: event.currentTarget.value }),
  });
  const fixed = (label: string, value: string) => ({
    label,
    value: value || '—',
    readOnly: true,
    variant: 'filled',
  });
  return (
    <PageCard title="Profile">
      <Text size="sm" c="dimmed" mb="md">
        How you appear to colleagues across the laboratory.
      </Text>
      {copy}
      <Group mb="lg">
        <span className="lset-photo">{shown ? <img src={shown} alt="You" /> : profileInitials(profile)}</span>
        <div>
          <Group gap="xs">
            <FileButton accept="image/*" disabled={locked} onChange={choose}>
              {props => (
                <Button variant="default" {...props}>
                  Upload photo
                </Button>
              )}
            </FileButton>
            <Button
              variant="subtle"
              color="gray"
              disabled={locked || !shown}
              onClick={() => change({ photo: address ? 'none' : null })}
            >
              Remove
            </Button>
          </Group>
          <Text size="xs" c="dimmed" mt={4}>
            Square JPG or PNG, at least 400×400.
          </Text>
          {problem && (
            <Text role="alert" size="sm" c="red.7">
              {problem}
            </Text>
          )}
        </div>
      </Group>
      <SimpleGrid cols={{ base: 1, '560px': 2 }} type="container" spacing="md">
        <TextInput {...text('firstName', 'First name')} autoComplete="given-name" />
        <TextInput {...text('lastName', 'Last name')} autoComplete="family-name" />
        <TextInput
          {...text('username', 'Username')}
          placeholder="username"
          description="Used to sign in and shown on reports you verify."
          autoComplete="username"
        />
        <TextInput
          {...fixed('Work email', profile.email)}
          description="Contact an administrator to change your email."
        />
        <TextInput {...fixed('Phone', profile.phone)} />
        <TextInput {...fixed('Role', profile.role)} className="lset-role" />
        <TextInput {...fixed('Laboratory', profile.laboratory)} />
      </SimpleGrid>
      {outcome}
    </PageCard>
  );
}
