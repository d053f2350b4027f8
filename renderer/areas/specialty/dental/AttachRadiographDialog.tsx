/*
 * Links a radiograph to one entry of the dental chart, either by uploading a picture or by
 * choosing an archived study of the patient. Both ways end in the same action, attach, which
 * brings them down to one identifier and writes it to the entry. An upload has to finish before
 * the entry can be updated, so its key is remembered between attempts. Success reloads the
 * caller's data and closes the dialog.
 */
import { Button, FileButton, Group, Text } from '@mantine/core';
import { IconPhotoPlus } from '@tabler/icons-react';
import { useRef } from 'react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { pacsService } from '#areas/laboratory/services/pacsService';
import { clinicalPhotosService } from '#areas/patients/services/clinicalPhotosService';
import { extractUploadKey } from '#core/files/uploads';
import { asText, type Fields, firstOf } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { Row, Rows } from '#ui/page/Rows';
import type { DentalChartEntry } from './dentalRecords';
import { entryLabel, toothInWords } from './teeth';

interface AttachRadiographDialogProps {
  departmentId: string;
  enrolment: { _id: string; patientId: string };
  entry: DentalChartEntry;
  /**
   * The loaded data that shows the entry; it is handed to the action so that the new radiograph
   * appears there.
   */
  reload: readonly LoadedState<unknown>[];
  onClose: () => void;
}

/** A radiograph is a picture that somebody has taken or scanned, or a study of the picture archive. */
export function AttachRadiographDialog(props: AttachRadiographDialogProps) {
  const { departmentId, enrolment, entry, reload, onClose } = props;
  const { patientId } = enrolment;
  const studies = useLoaded({
    choice: [patientId],
    load: signal => pacsService.getStudiesByPatient(patientId, {}, signal),
  });
  // Keys of pictures already uploaded from this dialog. If the upload works but the update of the
  // entry fails, another attempt with the same File object skips the upload and leaves no second
  // copy. It is a ref because a change here needs no new render.
  const sent = useRef(new Map<File, string>());
  // A string is the identifier of an archived study, a File is a picture still to be uploaded.
  const attach = useAction(
    async (what: File | string) => {
      let xrayStudyId = typeof what === 'string' ? what : sent.current.get(what);
      if (!xrayStudyId) {
        const caption = `Radiograph, tooth ${toothInWords(entry.toothNumber)}`;
        xrayStudyId = extractUploadKey(
          await clinicalPhotosService.upload(what as File, patientId, { caption }),
        );
        // Without a key there is nothing to link. Throwing here keeps the entry unchanged and
        // brings the message to ActionError.
        if (!xrayStudyId) throw new Error('The picture was stored without an address. Please try again.');
        // Must come before the update below: stored only after it, the key would be lost in
        // exactly the case it is kept for.
        sent.current.set(what as File, xrayStudyId);
      }
      // Uploads and archived studies share this one field, so its value may be a storage key or a
      // study identifier.
      return departmentWorkspaceService.updateDentalEntry(departmentId, enrolment._id, entry._id, {
        xrayStudyId,
      });
    },
    { reload, done: 'Radiograph attached', onDone: onClose },
  );
  // Studies may carry different identifiers; the archive's own is offered first and the record's
  // _id last. The result is both the row key and what gets saved.
  const idOfStudy = (study: Fields) =>
    asText(firstOf(study.orthancStudyId, study.studyInstanceUid, study._id));
  // While an attempt runs, attach.busy holds the dialog, the picture button and the rows together,
  // so two radiographs can't compete for the entry.
  return (
    <Dialog
      title="Add a radiograph"
      sub={`${entryLabel(entry)} · ${toothInWords(entry.toothNumber)}`}
      busy={attach.busy}
      onClose={onClose}
    >
      <ActionError of={attach} />
      <Group mb="md">
        <FileButton accept="image/*" onChange={file => file && void attach.run(file)}>
          {button => (
            <Button
              {...button}
              variant="default"
              leftSection={<IconPhotoPlus size={16} />}
              loading={attach.busy}
            >
              Choose a picture
            </Button>
          )}
        </FileButton>
        <Text size="sm" c="dimmed">
          or a study of the picture archive:
        </Text>
      </Group>
      <Loaded
        from={studies}
        failed="The picture archive could not be asked."
        empty="The picture archive has no studies of this patient."
      >
        {found => (
          <Rows label="Studies" rows={found} pageSize={6}>
            {study => (
              <Row
                key={idOfStudy(study)}
                title={asText(study.description) || 'Study'}
                detail={formatDay(asText(study.studyDate))}
              >
                <Button
                  size="xs"
                  variant="light"
                  disabled={attach.busy}
                  onClick={() => attach.run(idOfStudy(study))}
                >
                  Attach
                </Button>
              </Row>
            )}
          </Rows>
        )}
      </Loaded>
    </Dialog>
  );
}
