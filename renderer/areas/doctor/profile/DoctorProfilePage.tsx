/*
 * Shows signed-in doctors their own record, figures, appointments, slots, performance and
 * feedback, each loaded separately under the same doctor id. The profile load feeds more than its
 * own card: the export needs it, and the slot dialog takes its department from it. Two actions
 * write: one uploads a new photo and passes its address to the shell, the other saves the profile
 * as a text file. The text rules for missing values live in doctorProfile, so the page tests
 * values with isUsable before it joins them or uses them as a picture.
 */
import { Button, FileButton, Progress, Text } from '@mantine/core';
import { IconCalendarPlus, IconCamera } from '@tabler/icons-react';
import { useState } from 'react';
import { userSettingsService } from '#areas/auth/services/userSettingsService';
import { storageService } from '#core/files/storageService';
import { asNumber, asText, firstOf, idOf } from '#core/kit/answers';
import { formatDay, formatTime } from '#core/kit/dates';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { saveFile } from '#ui/files/saveFile';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { Row, Rows } from '#ui/page/Rows';
import { StoredAvatar } from '#ui/people/StoredAvatar';
import type { ScreenProps } from '#ui/shell/screen';
import { AppointmentState } from '../appointments/appointmentColumns';
import { momentOf, patientNameOf } from '../appointments/doctorAppointments';
import { doctorsService } from '../services/doctorsService';
import { AvailabilitySlotDialog } from './AvailabilitySlotDialog';
import {
  figuresOf,
  isUsable,
  loadOwnSlots,
  loadProfile,
  loadTodaysAppointments,
  profileFileName,
  profileText,
} from './doctorProfile';
import './profile.css';

interface DoctorProfilePageProps extends ScreenProps {
  /**
   * Takes only the fields that changed; this page passes the avatar alone after an upload.
   */
  onUserUpdate: (fields: Partial<StoredSessionUser>) => void;
}

/**
 * Label and field name of each measure, in display order. The const assertion keeps the field
 * names as literals, so indexing the performance record with them stays type-checked.
 */
const PERFORMANCE = [
  ['Consultation quality', 'consultationQuality'],
  ['Treatment adherence', 'treatmentAdherence'],
  ['Follow-up compliance', 'followUpCompliance'],
] as const;

/** Sends a picture of the doctor and shows it everywhere at once. */
async function changePhoto(file: File, doctorId: string): Promise<string> {
  // The accept attribute on the file button is only a hint to the file picker, so the type is
  // tested again here. A file whose type the browser cannot tell has an empty type and is refused
  // too.
  if (!file.type.startsWith('image/')) throw new Error('Please choose an image file.');
  // The upload has to come first, because the key that the profile stores is taken from its
  // answer.
  const key = storageService.extractUploadKey(await storageService.uploadStaffProfilePic(file, doctorId));
  // Stopping here keeps an empty key from replacing the picture that the profile already has.
  if (!key) throw new Error('The photo could not be uploaded.');
  // The profile keeps the storage key, while the screen needs an address that an image can load;
  // that is why the two differ from here on.
  await userSettingsService.updateFullProfile({ profilePicture: key });
  // Falls back to the key when no address comes back, so the caller still gets a non-empty text.
  return (await storageService.resolveImageUrl(key)) || key;
}

/** The doctor's own page: who they are here, how they do, and when they can be booked. */
export function DoctorProfilePage({ user, onNavigate, onUserUpdate }: DoctorProfilePageProps) {
  const doctorId = idOf(user);
  // Empty until a photo is uploaded during this visit. From then on it wins over the picture in
  // the loaded profile, so the new photo shows without loading the profile again.
  const [photo, setPhoto] = useState('');
  // The dialog is mounted only while this is true, so closing it also discards the component's own
  // state.
  const [isAdding, setAdding] = useState(false);
  // Shared by all the loads below, which ties each of them to the same doctor.
  const choice = [doctorId];
  const profile = useLoaded({ choice, load: signal => loadProfile(doctorId, signal) });
  const stats = useLoaded({ choice, load: signal => doctorsService.getStats(doctorId, signal) });
  // Read in two places: the performance card and the exported text.
  const performance = useLoaded({ choice, load: signal => doctorsService.getPerformance(doctorId, signal) });
  const feedback = useLoaded({ choice, load: signal => doctorsService.getFeedback(doctorId, signal) });
  // Needs no doctor id: the loader asks for the doctor's list with nothing but a filter for today,
  // and takes the abort signal as its only argument.
  const appointments = useLoaded({ choice, load: loadTodaysAppointments, changes: ['appointments'] });
  const slots = useLoaded({
    choice,
    // Slots of past days are already dropped and the rest sorted here, so the count on the card
    // matches what can still come.
    load: signal => loadOwnSlots(doctorId, signal),
    changes: ['availability'],
  });
  const upload = useAction((file: File) => changePhoto(file, doctorId), {
    done: 'Photo updated.',
    failed: 'Could not update the photo.',
    // Receives the address that changePhoto returns. The local state refreshes the picture on this
    // page, and the user update carries it to whatever shows the session's avatar.
    onDone: address => {
      setPhoto(address);
      onUserUpdate({ avatar: address });
    },
  });
  const save = useAction(
    async () => {
      // The export button is disabled until the profile is there; this guard also covers a direct
      // run and narrows the type for the lines below.
      if (!profile.data) return;
      // Performance may still be loading or may have failed. It is then undefined, the text falls
      // back to an empty record, and each measure reads "--%" instead of holding up the export.
      await saveFile({
        name: profileFileName(profile.data),
        content: profileText(profile.data, performance.data),
        type: 'text/plain;charset=utf-8',
      });
    },
    { done: false, failed: 'The file could not be saved.' },
  );

  // Each card waits on its own load and has its own failure text, so one failed request does not
  // blank the others. The file button reports null when the choice is cleared, hence the test
  // before the upload runs. In the line under the name, "--" parts are filtered out: a
  // specialization and a hospital without experience read as two parts with one dot between them.
  return (
    <>
      <PageHeader title="My Profile">
        <SaveFileButton of={save} disabled={!profile.data}>
          Export profile
        </SaveFileButton>
        <Button leftSection={<IconCalendarPlus size={16} />} onClick={() => setAdding(true)}>
          Add availability slot
        </Button>
      </PageHeader>
      <ActionError of={upload} mb="sm" />
      <ActionError of={save} mb="sm" />
      <div className="dp-page">
        <div className="dp-column">
          <PageCard>
            <Loaded from={profile} failed="Your profile could not be loaded.">
              {doctor => (
                <>
                  <div className="dp-head">
                    <StoredAvatar
                      name={doctor.fullName}
                      src={photo || (isUsable(doctor.profilePicture) ? doctor.profilePicture : undefined)}
                      size={72}
                    />
                    <div>
                      <h2>{doctor.fullName}</h2>
                      <p>
                        {[doctor.specialization, doctor.experience, doctor.hospital]
                          .filter(isUsable)
                          .join(' · ')}
                      </p>
                      {doctor.isAvailable && <Tag color="good">Available</Tag>}
                    </div>
                    <FileButton accept="image/*" onChange={file => file && void upload.run(file)}>
                      {props => (
                        <Button
                          {...props}
                          variant="default"
                          size="xs"
                          leftSection={<IconCamera size={14} />}
                          loading={upload.busy}
                        >
                          Change photo
                        </Button>
                      )}
                    </FileButton>
                  </div>
                  <FactList
                    facts={[
                      ['About', isUsable(doctor.bio) && doctor.bio, true],
                      ['Doctor ID', doctor.doctorId],
                      ['Specialization', doctor.specialization],
                      ['Department', doctor.department],
                      ['Room', doctor.room],
                      ['Phone', doctor.phone],
                      ['Email', doctor.email],
                      ['Address', doctor.address],
                      ['First joined', doctor.firstJoined],
                      ['Emergency contact', doctor.emergencyContact],
                    ]}
                  />
                </>
              )}
            </Loaded>
          </PageCard>
          <PageCard title="Today's appointments" count={appointments.data?.length} flush>
            <Loaded
              from={appointments}
              failed="Today's appointments could not be loaded."
              empty="No appointments today"
            >
              {rows => (
                <Rows label="Today's appointments" rows={rows} pageSize={6}>
                  {row => (
                    <Row
                      key={row._id}
                      icon={<StoredAvatar name={patientNameOf(row)} src={row.picture} />}
                      title={patientNameOf(row)}
                      detail={[
                        row.number,
                        formatTime(momentOf(row)),
                        row.reasonForVisit,
                        row.condition && `Condition: ${row.condition}`,
                        row.treatmentAdvised && `Treatment: ${row.treatmentAdvised}`,
                      ]
                        .filter(Boolean)
                        .join(' · ')}
                    >
                      <AppointmentState of={row} />
                      <Button variant="default" size="compact-sm" onClick={() => onNavigate('appointments')}>
                        View
                      </Button>
                    </Row>
                  )}
                </Rows>
              )}
            </Loaded>
          </PageCard>
        </div>
        <aside className="dp-column">
          <PageCard title="Figures">
            <Loaded from={stats} failed="Your figures could not be loaded.">
              {data => <FactList facts={figuresOf(data)} />}
            </Loaded>
          </PageCard>
          <PageCard title="Availability slots" count={slots.data?.length} flush>
            <Loaded
              from={slots}
              failed="Your slots could not be loaded."
              empty="None besides your usual week"
            >
              {rows => (
                <Rows label="Availability slots" rows={rows} pageSize={4}>
                  {slot => (
                    <Row
                      key={idOf(slot)}
                      title={`${formatDay(slot.date)}, ${slot.startTime} to ${slot.endTime}`}
                      detail={slot.department}
                    />
                  )}
                </Rows>
              )}
            </Loaded>
          </PageCard>
          <PageCard title="Performance, last 30 days">
            <Loaded from={performance} failed="Your performance could not be loaded.">
              {data =>
                PERFORMANCE.map(([label, field]) => {
                  // Undefined means that no number was recorded, which differs from zero: a
                  // measure of 0 reads "0%", a missing one reads "--", and both leave the bar
                  // empty.
                  const value = asNumber(data[field]);
                  return (
                    <div key={field} className="dp-measure">
                      <span>{label}</span>
                      <b>{value === undefined ? '--' : `${value}%`}</b>
                      <Progress value={value ?? 0} size="sm" aria-label={label} />
                    </div>
                  );
                })
              }
            </Loaded>
          </PageCard>
          <PageCard title="Feedback" count={feedback.data?.length} flush>
            <Loaded from={feedback} failed="The feedback could not be loaded." empty="No feedback yet">
              {rows => (
                <Rows label="Feedback" rows={rows} pageSize={4}>
                  {row => (
                    <Row
                      key={idOf(row)}
                      title={asText(firstOf(row.comment, row.text, row.message)) || 'No comment'}
                      detail={formatDay(asText(row.createdAt))}
                    >
                      {asNumber(row.rating) !== undefined && <Tag>{asText(row.rating)} of 5</Tag>}
                    </Row>
                  )}
                </Rows>
              )}
            </Loaded>
          </PageCard>
          <Text size="xs" c="gray.7">
            Names, contact details and the password are changed in the settings.
          </Text>
        </aside>
      </div>
      {isAdding && (
        <AvailabilitySlotDialog
          doctorId={doctorId}
          department={profile.data?.department ?? ''}
          onClose={() => setAdding(false)}
        />
      )}
    </>
  );
}
