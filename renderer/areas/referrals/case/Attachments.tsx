/*
 * Lists the files of a referral as tiles and opens the chosen one in the viewer. The sending
 * facility may add files as long as the referral is not over. A stored file is reported to the
 * parent through `onChanged`; the list itself comes from the referral, so a new file appears once
 * the parent passes a newer one.
 */
import { Button, FileButton } from '@mantine/core';
import { IconFile, IconPaperclip } from '@tabler/icons-react';
import { useState } from 'react';
import { idOf } from '#core/kit/answers';
import { getFacilityId } from '#core/session/sessionStore';
import { ActionError } from '#ui/data/ActionError';
import { tellDone } from '#ui/data/tellDone';
import { useAction } from '#ui/data/useAction';
import { attachmentName, attachmentSource } from '#ui/documents/viewer/attachmentRules';
import { DocumentViewerModal } from '#ui/documents/viewer/DocumentViewerModal';
import { useStoredPicture } from '#ui/documents/viewer/useStoredPicture';
import { sendAttachment } from '../composer/sendAttachments';
import type { Referral, ReferralAttachment } from '../services/referral';
import { CaseSection } from './CaseSection';

/**
 * Tested against the source of the file and not anchored to its end, so an extension followed by a
 * query still matches.
 */
const PICTURE = /\.(jpg|jpeg|png|gif|bmp|webp|svg)/i;

/**
 * In these states nothing more can be attached. A referral without a status is treated as still
 * running, because '' is not in the list.
 */
const OVER = ['closed', 'cancelled', 'declined', 'rejected', 'expired', 'redirected'];

interface AttachmentsProps {
  referral: Referral;
  onChanged: () => void;
}

/** The files that went with a referral. Whoever sent it adds what was forgotten, or did not arrive. */
export function Attachments({ referral, onChanged }: AttachmentsProps) {
  const { attachments: files = [], status = '', referredFromFacility } = referral;
  const [open, setOpen] = useState<ReferralAttachment>();
  const add = useAction(
    (file: File) => sendAttachment(idOf(referral), referral.patientId || idOf(referral.patient), file),
    {
      done: false,
      failed: 'The file could not be attached.',
      // The message is given here and not through `done`, because it depends on what the upload
      // returned.
      onDone: stored => {
        tellDone('File attached', !stored);
        onChanged();
      },
    },
  );
  const mayAdd = referredFromFacility === getFacilityId() && !OVER.includes(status);
  // The empty section stays for the sender, who needs its button; everybody else sees nothing.
  if (files.length === 0 && !mayAdd) return null;
  return (
    <CaseSection title="Attachments">
      {files.length > 0 && (
        <div className="rf-files">
          {files.map((file, index) => (
            <FileTile key={attachmentSource(file) || index} file={file} onOpen={() => setOpen(file)} />
          ))}
        </div>
      )}
      {mayAdd && (
        <div className="rf-tools">
          <FileButton onChange={file => file && void add.run(file)}>
            {props => (
              <Button
                {...props}
                size="xs"
                variant="default"
                leftSection={<IconPaperclip size={14} />}
                loading={add.busy}
              >
                Attach a file
              </Button>
            )}
          </FileButton>
        </div>
      )}
      <ActionError of={add} mt="sm" mb={0} />
      {open && <DocumentViewerModal attachment={open} onClose={() => setOpen(undefined)} />}
    </CaseSection>
  );
}

function FileTile({ file, onOpen }: { file: ReferralAttachment; onOpen: () => void }) {
  const source = attachmentSource(file);
  const name = attachmentName(file);
  const [isBroken, setIsBroken] = useState(false);
  // Hooks must run at every render, so a file that is no picture passes undefined instead of
  // skipping the call. Until there is an address, or once the image fails to load, the tile shows
  // an icon and the name.
  const picture = useStoredPicture(PICTURE.test(source) ? source : undefined).address;
  return (
    <button type="button" title={picture && 'Click to view full size'} onClick={onOpen}>
      {picture && !isBroken ? (
        <img src={picture} alt={name} onError={() => setIsBroken(true)} />
      ) : (
        <>
          <IconFile size={16} aria-hidden="true" />
          {name}
        </>
      )}
    </button>
  );
}
