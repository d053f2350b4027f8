import { Anchor, Button, Progress, Text } from '@mantine/core';
import { IconFileText } from '@tabler/icons-react';
import { useState } from 'react';
import { formatDateTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { useAction } from '#ui/data/useAction';
import { DocumentViewerModal } from '#ui/documents/viewer/DocumentViewerModal';
import { Toast } from '#ui/feedback/Toast';
import { CellLines } from '#ui/table/CellLines';
import type { Candidate, Count, Trial } from './services/researchRecords';
import { OPENS_PAPERS } from './services/researchRules';
import { researchService } from './services/researchService';
import { useResearch } from './shared/researchProfile';
import { RESEARCH_STAGES } from './vocabulary';
import './research.css';

/** A figure as its server lets it be seen. */
export const countText = (count: Count | undefined): string => count?.display ?? '–';

/** When a trial's cohort was counted last, and how many matched. */
export const LastRun = ({ of: trial }: { of: Pick<Trial, 'lastRunAt' | 'lastRunMatch'> }) => (
  <CellLines>
    {formatDateTime(trial.lastRunAt)}
    <small>{countText(trial.lastRunMatch)} matching</small>
  </CellLines>
);

/** How far a trial has come with its participants. */
export function EnrolmentBar({ enrolled, target }: { enrolled: number; target: number | undefined }) {
  if (!target) return null;
  return (
    <Progress
      value={Math.min(100, (100 * enrolled) / target)}
      aria-label={`${enrolled} of ${target} enrolled`}
      size="sm"
      mt={4}
    />
  );
}

/** Where a candidate stands; who has withdrawn does so at any stage. */
export const StageTag = ({ of: { stage, withdrawn } }: { of: Pick<Candidate, 'stage' | 'withdrawn'> }) =>
  withdrawn ? <Tag color="neutral">Withdrawn</Tag> : <RESEARCH_STAGES.Badge of={stage} />;

interface StoredDocumentProps {
  name: string;
  documentKey: string;
  /** In the text instead of as a button. */
  inline?: boolean;
}

/** Opens a stored paper of research over the page. */
export function StoredDocument({ name, documentKey, inline }: StoredDocumentProps) {
  const [address, setAddress] = useState<string>();
  const open = useAction(
    async () => {
      const found = await researchService.documentUrl(documentKey);
      if (!found) throw new Error('This document is not stored any more.');
      setAddress(found);
    },
    { done: false, onFailed: error => Toast.error((error as Error).message) },
  );
  const { can } = useResearch();
  const press = () => void open.run();
  // Clinicians see that there is one.
  if (!OPENS_PAPERS.some(can))
    return (
      <Text component="span" size="sm">
        {name}
      </Text>
    );
  return (
    <>
      {inline ? (
        <Anchor component="button" type="button" size="sm" onClick={press}>
          {name}
        </Anchor>
      ) : (
        <Button
          variant="default"
          size="xs"
          leftSection={<IconFileText size={14} />}
          loading={open.busy}
          onClick={press}
        >
          {name}
        </Button>
      )}
      {address && (
        <DocumentViewerModal attachment={{ url: address, name }} onClose={() => setAddress(undefined)} />
      )}
    </>
  );
}
