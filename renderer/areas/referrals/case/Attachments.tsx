import { IconFile } from '@tabler/icons-react';
import { useState } from 'react';
import { attachmentName, attachmentSource } from '#ui/documents/viewer/attachmentRules';
import { DocumentViewerModal } from '#ui/documents/viewer/DocumentViewerModal';
import { useStoredPicture } from '#ui/documents/viewer/useStoredPicture';
import type { ReferralAttachment } from '../services/referral';
import { CaseSection } from './CaseSection';

const PICTURE = /\.(jpg|jpeg|png|gif|bmp|webp|svg)/i;

/** The files that went with a referral. */
export function Attachments({ files }: { files: readonly ReferralAttachment[] }) {
  const [open, setOpen] = useState<ReferralAttachment>();
  if (files.length === 0) return null;
  return (
    <CaseSection title="Attachments">
      <div className="rf-files">
        {files.map((file, index) => (
          <FileTile key={attachmentSource(file) || index} file={file} onOpen={() => setOpen(file)} />
        ))}
      </div>
      {open && <DocumentViewerModal attachment={open} onClose={() => setOpen(undefined)} />}
    </CaseSection>
  );
}

function FileTile({ file, onOpen }: { file: ReferralAttachment; onOpen: () => void }) {
  const source = attachmentSource(file);
  const name = attachmentName(file);
  const [isBroken, setIsBroken] = useState(false);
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
