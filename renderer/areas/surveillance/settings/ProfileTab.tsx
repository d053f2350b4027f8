/*
 * Lets the signed-in person change name and e-mail through a settings form, and a photo at once,
 * apart from that form. A chosen file passes through three stages: a local preview, the address
 * read from the server's answer, and the address resolved from that for showing. The avatar draws
 * the preview first, then the picture. Both the upload and the save report to the shell through
 * onUserUpdate.
 */
import { Button, FileButton, Group, SimpleGrid, Text, TextInput } from '@mantine/core';
import { useEffect, useState } from 'react';
import { updateStoredUser } from '#core/session/sessionUser';
import { useAction } from '#ui/data/useAction';
import type { LoadedState } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { PersonAvatar } from '#ui/people/PersonAvatar';
import { SettingsOutcome } from '#ui/settings/SettingsOutcome';
import type { OnBar } from '#ui/settings/useSettingsBar';
import { useSettingsForm } from '#ui/settings/useSettingsForm';
import { resolveSurveillanceImageUrl, surveillanceApiClient } from '../services/surveillanceApiClient';
import type { ShellContext } from '../shared/sections';
import { type OwnProfile, type ProfileForm, profileChanges, uploadedPhoto } from './settingsRules';

interface ProfileTabProps extends Pick<ShellContext, 'user' | 'onUserUpdate'> {
  onBar: OnBar;
  profile: LoadedState<OwnProfile>;
}

/** Name, e-mail address and photo of whoever is signed in. */
export function ProfileTab({ onBar, profile, user, onUserUpdate }: ProfileTabProps) {
  const [stored, setStored] = useState<string>();
  const [preview, setPreview] = useState<string>();
  // An object URL holds its file in memory until it is revoked. The cleanup runs when another
  // preview replaces this one, when it is cleared, and when the tab goes away.
  useEffect(() => () => void (preview && URL.revokeObjectURL(preview)), [preview]);
  // An address stored during this visit goes before the profile, which was loaded earlier and may
  // still carry the former key.
  const key = stored ?? profile.data?.avatarKey;
  const [picture, setPicture] = useState<string | null>(user.avatar ?? null);
  // Turns the key into an address that can be shown. The flag drops an answer that arrives after
  // the key has changed or the tab has closed, so a slow answer for the old photo cannot cover the
  // new one. Without an address the key itself is kept.
  useEffect(() => {
    if (!key) return;
    let current = true;
    void resolveSurveillanceImageUrl(key).then(address => current && setPicture(address ?? key));
    return () => {
      current = false;
    };
  }, [key]);

  const uploadOwnPhoto = useAction(
    async (file: File) => {
      // Shown before the upload starts. If the upload throws, picture still holds the former
      // photo, and that is what a later save reports.
      setPreview(URL.createObjectURL(file));
      const address = uploadedPhoto(await surveillanceApiClient.uploadProfilePhoto(file));
      if (!address) return;
      setStored(address);
      const shown = await resolveSurveillanceImageUrl(address);
      // Where nobody can tell its address, the file that was chosen stays on the screen.
      if (shown) setPreview(undefined);
      setPicture(shown ?? address);
      onUserUpdate({ avatar: shown ?? address });
    },
    { done: 'Photo stored' },
  );
  const saveOwnProfile = async (edited: ProfileForm) => {
    // The server comes first: if it refuses, the await throws and neither the stored user nor the
    // shell takes the new name.
    await surveillanceApiClient.updateMinistryProfile(profileChanges(edited));
    // The former name, whole or in parts, would go before the new one.
    const named = {
      name: edited.username,
      email: edited.email,
      fullName: undefined,
      firstName: undefined,
      lastName: undefined,
    };
    updateStoredUser(named);
    onUserUpdate({
      ...named,
      // Only a photo that the server has: one whose upload failed is nobody's picture.
      ...(picture && { avatar: picture }),
    });
    return edited;
  };
  const form = useSettingsForm<ProfileForm>({
    onBar,
    loaded: profile,
    form: profile.data?.form,
    failed: 'Failed to update profile',
    save: saveOwnProfile,
  });
  // Until the form has values, the fields show what the session knows: the name, else the user
  // name, else nothing.
  const values = form.edited ?? { username: user.name || user.username || '', email: user.email };
  const field = (name: keyof ProfileForm, label: string) => ({
    label,
    value: values[name],
    disabled: form.locked,
    onChange: (event: { currentTarget: { value: string } }) =>
      form.change({ [name]: event.currentTarget.value }),
  });
  return (
    <PageCard title="Profile">
      <Group mb="lg">
        <PersonAvatar name={values.username || '?'} picture={preview ?? picture ?? undefined} size={64} />
        <FileButton
          accept="image/png,image/jpeg,image/webp"
          disabled={uploadOwnPhoto.busy}
          onChange={file => file && void uploadOwnPhoto.run(file)}
        >
          {props => (
            <Button variant="default" loading={uploadOwnPhoto.busy} {...props}>
              {picture ? 'Change photo' : 'Add a photo'}
            </Button>
          )}
        </FileButton>
        {uploadOwnPhoto.error && (
          <Text role="alert" size="sm" c="red.7">
            Failed to upload photo
          </Text>
        )}
      </Group>
      <SimpleGrid cols={2}>
        <TextInput autoComplete="name" {...field('username', 'Name')} />
        <TextInput type="email" autoComplete="email" {...field('email', 'E-mail')} />
      </SimpleGrid>
      <SettingsOutcome
        of={form}
        failed="Your profile could not be loaded."
        saved="Profile updated successfully"
      />
    </PageCard>
  );
}
