import { Alert, Anchor, Button, Group } from '@mantine/core';
import { IconUpload, IconWorld } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import {
  canReviewOverseasSummary,
  isFhirSummaryDocument,
} from '#areas/referrals/services/overseasSummariesService';
import { hasRoleGroup } from '#core/access/accessControl';
import { getCurrentUser, type StoredSessionUser } from '#core/session/sessionStore';
import { Below } from '#ui/data/Below';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { DocumentViewerModal } from '#ui/documents/viewer/DocumentViewerModal';
import { ChoiceChips } from '#ui/inputs/ChoiceChips';
import { PageCard } from '#ui/page/PageCard';
import { type PreviousUpload, previousUploadsService } from '../services/previousUploadsService';
import { PatientView } from '../shared/patientParts';
import { previousUploadCategory } from '../shared/previousUploadCategories';
import { PreviousUploadForm } from './PreviousUploadForm';
import {
  EditPreviousUploadDialog,
  RemovePreviousUploadDialog,
  SharePreviousUploadDialog,
} from './uploadDialogs';
import {
  canShareUpload,
  countUploadsByCategory,
  groupUploadsByCategory,
  isImageUpload,
  uploadFacts,
} from './uploadRules';
import './uploads.css';

export interface PreviousUploadsPanelProps {
  patientId?: string;
  patientName?: string;
  user?: StoredSessionUser | null;
  /** What stands under them: seen once they have come. */
  children?: ReactNode;
}

type Deed = 'view' | 'review' | 'edit' | 'remove' | 'share';

/** Every document about a patient that did not come from the system's own forms. */
export const PreviousUploadsPanel = (props: PreviousUploadsPanelProps) => (
  <Uploads key={props.patientId} {...props} />
);

function Uploads(props: PreviousUploadsPanelProps) {
  const { patientId = '', patientName, user = getCurrentUser(), children } = props;
  const [filter, setFilter] = useState('all');
  const [isUploading, setIsUploading] = useState(false);
  const [notice, setNotice] = useState('');
  const [open, setOpen] = useState<{ deed: Deed; upload?: PreviousUpload }>();
  const uploads = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    changes: ['previousUploads'],
    load: signal => previousUploadsService.list(patientId, {}, signal),
  });
  const canUpload = hasRoleGroup(user);
  const canReview = canReviewOverseasSummary(user);
  const close = () => setOpen(undefined);
  const done = (text: string) => () => {
    setNotice(text);
    setIsUploading(false);
    close();
    void uploads.reload();
  };
  const counts = countUploadsByCategory(uploads.data ?? []);
  // The last file of the chosen category may have gone.
  const shown = counts[filter] ? filter : 'all';
  const upload = open?.upload;

  return (
    <>
      <PageCard
        title="Previous Uploads"
        flush
        tools={
          canUpload && (
            <Group gap="xs">
              <Button
                size="xs"
                variant="default"
                leftSection={<IconWorld size={14} />}
                onClick={() => setOpen({ deed: 'review' })}
              >
                Records from overseas
              </Button>
              <Button
                size="xs"
                variant={isUploading ? 'default' : 'filled'}
                leftSection={!isUploading && <IconUpload size={14} />}
                onClick={() => setIsUploading(!isUploading)}
              >
                {isUploading ? 'Close' : 'Upload file'}
              </Button>
            </Group>
          )
        }
      >
        <p className="pu-about">
          Every file about {patientName || 'this patient'} — uploaded by staff, from OCR documents, or by the
          patient in their app.
        </p>
        {notice && (
          <Alert role="status" color="good" p="xs" mx="md" mb="sm">
            {notice}{' '}
            <Anchor component="button" type="button" size="sm" onClick={() => setNotice('')}>
              Dismiss
            </Anchor>
          </Alert>
        )}
        {isUploading && <PreviousUploadForm patientId={patientId} onDone={done('File uploaded.')} />}
        <Loaded
          from={uploads}
          failed="Could not load previous uploads."
          skeleton={
            <p role="status" className="pu-about">
              Loading…
            </p>
          }
          empty={<p className="pu-none">No files yet.{canUpload && ' Use “Upload file” to add one.'}</p>}
        >
          {rows => (
            <>
              <ChoiceChips
                label="Categories"
                className="pu-categories"
                options={[{ value: 'all', label: 'All' }, ...previousUploadCategory.options]
                  .filter(({ value }) => counts[value])
                  .map(({ value, label }) => ({ value, label: `${label} (${counts[value]})` }))}
                value={shown}
                onChange={setFilter}
              />
              {groupUploadsByCategory(rows, shown).map(group => (
                <section key={group.key} className="pu-group">
                  <h4>
                    {group.label} <span>{group.uploads.length}</span>
                  </h4>
                  <ul>
                    {group.uploads.map(each => (
                      <UploadRow
                        key={each.id}
                        upload={each}
                        canReview={canReview}
                        canShare={canShareUpload(each, user)}
                        onDo={deed => setOpen({ deed, upload: each })}
                      />
                    ))}
                  </ul>
                </section>
              ))}
            </>
          )}
        </Loaded>
        {open?.deed === 'view' && <DocumentViewerModal attachment={upload} onClose={close} />}
        {open?.deed === 'review' && (
          <PatientView
            view="overseasSummary"
            patientId={patientId}
            documentId={upload?.id}
            onClose={close}
            onChanged={uploads.reload}
          />
        )}
        {open?.deed === 'edit' && upload && (
          <EditPreviousUploadDialog
            patientId={patientId}
            upload={upload}
            onClose={close}
            onDone={done('File updated.')}
          />
        )}
        {open?.deed === 'remove' && upload && (
          <RemovePreviousUploadDialog
            patientId={patientId}
            upload={upload}
            onClose={close}
            onDone={done('File removed.')}
          />
        )}
        {open?.deed === 'share' && upload && (
          <SharePreviousUploadDialog patientId={patientId} upload={upload} onClose={close} />
        )}
      </PageCard>
      {children && <Below of={[uploads]}>{children}</Below>}
    </>
  );
}

interface UploadRowProps {
  upload: PreviousUpload;
  canReview: boolean;
  canShare: boolean;
  onDo: (deed: Deed) => void;
}

function UploadRow({ upload, canReview, canShare, onDo }: UploadRowProps) {
  const isFhir = isFhirSummaryDocument(upload);
  const opening: Deed = isFhir ? 'review' : 'view';
  const deeds: [deed: Deed, label: string, isOffered: boolean][] = [
    ['review', 'Review', isFhir && canReview],
    ['view', 'View', !isFhir],
    ['edit', 'Edit', Boolean(upload.canChange)],
    ['remove', 'Delete', Boolean(upload.canChange)],
    ['share', 'Share', canShare],
  ];
  return (
    <li className="pu-row">
      <span className="pu-kind">{isFhir ? 'FHIR' : isImageUpload(upload) ? 'IMG' : 'PDF'}</span>
      <div>
        <Anchor
          component="button"
          type="button"
          size="sm"
          fw={600}
          title="Open"
          onClick={() => onDo(opening)}
        >
          {upload.fileName}
        </Anchor>
        {upload.caption && <p>{upload.caption}</p>}
        <small>{uploadFacts(upload)}</small>
      </div>
      {deeds
        .filter(([, , isOffered]) => isOffered)
        .map(([deed, label]) => (
          <Button
            key={deed}
            size="compact-xs"
            variant="subtle"
            color={deed === 'remove' ? 'red' : undefined}
            aria-label={`${label} ${upload.fileName}`}
            onClick={() => onDo(deed)}
          >
            {label}
          </Button>
        ))}
    </li>
  );
}
