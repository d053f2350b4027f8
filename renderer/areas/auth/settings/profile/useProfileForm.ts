/*
 * Keeps the state behind the profile settings page and saves it in one go. The profile and the
 * facility's contact details are loaded separately and each gets its own edits, while a chosen
 * picture is held apart until saving. A save runs in a fixed order: upload the picture, send the
 * profile with its key, update the stored user and the surrounding frame, then send the contact
 * details. A failure stops the steps after it, but what was already accepted stays accepted.
 * Values learned from a save lie over the loaded ones, so nothing has to be loaded again.
 */
import { useEffect, useRef, useState } from 'react';
import { storageService } from '#core/files/storageService';
import { inOtherWords } from '#core/http/ApiError';
import { asText, firstOf, isRecord } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import {
  getCurrentUser,
  getFacilityId,
  type StoredSessionUser,
  updateStoredUser,
} from '#core/session/sessionStore';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { useEdits } from '#ui/settings/useEdits';
import { type OnBar, useSettingsBar } from '#ui/settings/useSettingsBar';
import { userSettingsService } from '../../services/userSettingsService';
import {
  contactFormOf,
  pictureOf,
  profileBodyOf,
  profileFormOf,
  profileProblems,
  sessionFieldsOf,
} from './profileRules';

export interface ProfileFormOptions {
  onBar?: OnBar;
  onUserUpdate?: (fields: Partial<StoredSessionUser>) => void;
}

/** A chosen picture, or the wish to have none. */
type PictureChange = { file: File; preview: string } | 'removed';

/** The stored key that the answer to an upload gives. */
const keyOf = (answer: unknown) => {
  // An answer that is no record is read as an empty one, so taking it apart cannot fail. The key
  // is looked for by the storage service first, then as `key`, then as `data.key`.
  const { key, data } = isRecord(answer) ? answer : {};
  return storageService.extractUploadKey(answer) || asText(firstOf(key, isRecord(data) ? data.key : ''));
};

/** The profile of the signed-in person and their facility's contact details, saved together. */
export function useProfileForm({ onBar, onUserUpdate }: ProfileFormOptions) {
  const facilityId = getFacilityId();
  const loaded = useLoaded({ load: userSettingsService.getFullProfile });
  const loadedContacts = useLoaded({
    choice: [facilityId],
    load: () => userSettingsService.getFacilityContactDetails(facilityId!),
    when: Boolean(facilityId),
  });
  const profile = useEdits(loaded.data && profileFormOf(loaded.data));
  const contacts = useEdits(loadedContacts.data && contactFormOf(loadedContacts.data));
  // Undefined means that nothing was saved since loading; an empty string means that the picture
  // was removed. That is why it is read with `??` and not `||`.
  const [storedPicture, setStoredPicture] = useState<string>();
  const [pictureChange, setPictureChange] = useState<PictureChange>();
  const [verified, setVerified] = useState<boolean>();
  const [verifying, setVerifying] = useState<string>();
  const [done, setDone] = useState('');
  const [problems, setProblems] = useState<ReturnType<typeof profileProblems>>({});
  // A save that failed later on must not send the same file again.
  const uploaded = useRef(new WeakMap<File, string>());

  // A preview address holds its file in memory until it is revoked. The cleanup runs when another
  // picture is chosen, the choice is dropped or saved, or the page goes away.
  useEffect(() => {
    if (typeof pictureChange === 'object') return () => URL.revokeObjectURL(pictureChange.preview);
  }, [pictureChange]);

  const pictureKey = storedPicture ?? (loaded.data ? pictureOf(loaded.data) : '');
  // Only an explicit `false` counts as not verified: an answer without the field, or none so far,
  // shows no warning.
  const isVerified = verified ?? loaded.data?.emailVerified !== false;

  // Three outcomes: undefined leaves the stored picture alone, an empty string removes it, and a
  // key replaces it. Throws when the upload gives no key, so the profile is not sent either.
  async function keyToSave(): Promise<string | undefined> {
    if (!pictureChange) return undefined;
    if (pictureChange === 'removed') return '';
    const known = uploaded.current.get(pictureChange.file);
    if (known) return known;
    const answer = await storageService.uploadStaffProfilePic(pictureChange.file, getCurrentUser()?.id ?? '');
    const key = keyOf(answer);
    if (!key) throw new Error('The picture could not be stored. Please try again.');
    uploaded.current.set(pictureChange.file, key);
    return key;
  }

  /** What to say when it worked. */
  async function saveProfile(): Promise<string> {
    const { saved, edited } = profile;
    // Sent before it was read, the form would empty the profile.
    if (!saved || !edited) return '';
    const picture = await keyToSave();
    const answer = await userSettingsService.updateFullProfile({
      ...profileBodyOf(edited),
      ...(picture !== undefined && { profilePicture: picture }),
    });
    // Judged like the loaded value: an answer that doesn't mention verification counts as
    // verified.
    const nowVerified = answer?.emailVerified !== false;
    setVerified(nowVerified);
    profile.keep(edited);
    const named = sessionFieldsOf(edited, nowVerified);
    // The next start takes the person from there.
    updateStoredUser(named);
    onUserUpdate?.(named);
    if (picture !== undefined) {
      setStoredPicture(picture);
      setPictureChange(undefined);
      // The frame gets an address it can show, or the key itself if none was found. A removed
      // picture stays an empty string and is not resolved.
      const shown = picture && ((await storageService.resolveImageUrl(picture)) ?? picture);
      onUserUpdate?.({ avatar: shown });
    }
    // `saved` was taken before `keep`, so this still compares with the former address.
    if (!nowVerified && edited.email !== saved.email) setVerifying(edited.email);
    return nowVerified ? 'Profile saved.' : 'Profile saved. Your email address still needs to be verified.';
  }

  async function saveAll(): Promise<void> {
    const told = await saveProfile();
    // Contact details are sent only if they changed and there is a facility; the profile is sent
    // whenever it was loaded.
    if (contacts.edited && contacts.dirty > 0 && facilityId) {
      try {
        await userSettingsService.updateFacilityContactDetails(facilityId, contacts.edited);
      } catch (error) {
        const reason = apiErrorMessage(error, 'please try again.');
        // The profile is already stored here, so the message says so first: "Profile saved. The
        // contact details are not saved: …". With nothing told, `trim` drops the leading space.
        throw inOtherWords(error, `${told} The contact details are not saved: ${reason}`.trim());
      }
      contacts.keep(contacts.edited);
    }
    setDone(told || 'Contact details saved.');
  }

  const save = useAction(saveAll, { failed: 'Failed to save profile.' });
  const clearMessage = () => {
    setDone('');
    save.clearError();
  };
  // A picture change counts as one edit: 2 in the profile, 1 in the contacts and a new picture
  // make 4.
  useSettingsBar(onBar, {
    dirty: profile.dirty + contacts.dirty + (pictureChange ? 1 : 0),
    saving: save.busy,
    save: () => {
      clearMessage();
      const { saved, edited } = profile;
      // One problem in the profile holds back the whole save, contact details included.
      const found = saved && edited ? profileProblems(saved, edited) : {};
      setProblems(found);
      if (Object.keys(found).length === 0) return save.run();
    },
    discard: () => {
      profile.discard();
      contacts.discard();
      setPictureChange(undefined);
      setProblems({});
      clearMessage();
    },
  });

  return {
    loaded,
    loadedContacts,
    profile,
    contacts,
    problems,
    isVerified,
    /** The picture to show: an address, a stored key, or nothing. */
    picture: pictureChange === 'removed' ? '' : (pictureChange?.preview ?? pictureKey),
    choosePicture: (file: File) => setPictureChange({ file, preview: URL.createObjectURL(file) }),
    // Without a stored picture there is nothing to remove on the server, so only the chosen file
    // is dropped.
    removePicture: () => setPictureChange(pictureKey ? 'removed' : undefined),
    saving: save.busy,
    error: save.error,
    done,
    verifying,
    verify: (email: string | undefined) => setVerifying(email),
    markVerified: () => {
      setVerifying(undefined);
      setVerified(true);
      setDone('Your email address is verified.');
    },
  };
}
