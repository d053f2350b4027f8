import { Button, FileButton, Group, SimpleGrid, Text, TextInput } from '@mantine/core';
import { type ReactNode, useEffect, useRef, useState } from 'react';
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

/** The names, and the address of the picture: where it is stored, or that of a file chosen here. */
interface ProfileForm extends ProfileNames {
  photo: string;
}

const formOf = ({ firstName, lastName, username, avatarUrl }: LabProfile): ProfileForm => ({
  firstName,
  lastName,
  username,
  photo: avatarUrl,
});

/** Files that were chosen but are not sent yet, by the address under which the page shows them. */
function useChosenFiles() {
  const files = useRef(new Map<string, File>());
  useEffect(() => {
    const chosen = files.current;
    return () => {
      for (const address of chosen.keys()) URL.revokeObjectURL(address);
    };
  }, []);
  return {
    show(file: File): string {
      const address = URL.createObjectURL(file);
      files.current.set(address, file);
      return address;
    },
    fileOf: (address: string) => files.current.get(address),
  };
}

/** How somebody appears to their colleagues in the laboratory. */
export function LabProfilePanel({ onBar, onUserUpdate }: LabProfilePanelProps) {
  const loaded = useLoaded({ load: async () => profileOf(await lisAuthService.getProfile()) });
  const files = useChosenFiles();

  const savePhoto = async (photo: string) => {
    const file = files.fileOf(photo);
    if (!file) {
      await lisAuthService.deleteAvatar();
      return onUserUpdate?.({ avatar: '' });
    }
    const { avatarUrl, url } = recordOf(await lisAuthService.uploadAvatar(file)) ?? {};
    onUserUpdate?.({ avatar: asText(firstOf(avatarUrl, url)) });
  };
  const form = useSettingsForm<ProfileForm>({
    onBar,
    loaded,
    form: loaded.data && formOf(loaded.data),
    save: async sent => {
      const { photo, ...names } = sent;
      const before = form.saved ?? sent;
      if (changedFields(before, names).length > 0) {
        await lisAuthService.updateProfile(names);
        onUserUpdate?.({ ...names, name: `${names.firstName} ${names.lastName}`.trim() });
      }
      if (photo !== before.photo) await savePhoto(photo);
      return sent;
    },
    failed: 'Failed to save profile.',
  });
  if (loaded.loading) return <Text role="status">Loading profile…</Text>;
  if (!loaded.data || !form.edited)
    return <LoadFailed error={loaded.error} what="Failed to load profile." onRetry={loaded.reload} />;
  return (
    <ProfileCard
      profile={{ ...loaded.data, ...form.edited }}
      photo={form.edited.photo}
      locked={form.locked}
      change={form.change}
      onFile={file => form.change({ photo: files.show(file) })}
      copy={<Oldness from={loaded} />}
      outcome={<SettingsOutcome of={form} failed="Failed to load profile." saved="Profile saved." />}
    />
  );
}

interface ProfileCardProps {
  profile: LabProfile;
  photo: string;
  locked: boolean;
  change: (fields: Partial<ProfileForm>) => void;
  onFile: (file: File) => void;
  /** Says so where this is an old copy. */
  copy: ReactNode;
  outcome: ReactNode;
}

function ProfileCard(props: ProfileCardProps) {
  const { profile, photo, locked, change, onFile, copy, outcome } = props;
  const [problem, setProblem] = useState('');
  const shown = useStoredPicture(photo).address;
  const choose = (file: File | null) => {
    if (!file) return;
    const isPicture = file.type.startsWith('image/');
    setProblem(isPicture ? '' : 'Please choose an image file.');
    if (isPicture) onFile(file);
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
              disabled={locked || !photo}
              onClick={() => change({ photo: '' })}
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
