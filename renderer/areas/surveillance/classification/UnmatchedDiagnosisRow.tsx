import { Button, Table, TextInput } from '@mantine/core';
import { useDebouncedValue } from '@mantine/hooks';
import { useState } from 'react';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { nameOfCode } from '../audit/events/eventLogRules';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { maySurveillance } from '../services/surveillanceRights';
import {
  formatMappingDate,
  normalizeSyndromeMapping,
  type UnmatchedDiagnosis,
} from '../services/syndromeMapping';
import { shortId } from '../shared/counts';
import type { SurveillanceNames } from '../shared/useSurveillanceNames';
import { occurrenceGrade } from './mappingRules';
import './classification.css';

const GRADES = { high: 'critical', medium: 'warning', low: 'gray' };

interface UnmatchedDiagnosisRowProps {
  diagnosis: UnmatchedDiagnosis;
  names: SurveillanceNames;
  isOpen: boolean;
  onOpen: (id: string) => void;
  /** Of this one: another may be open by then. */
  onClose: (id: string) => void;
  /** It leaves the list, and the figures are loaded anew. */
  onResolved: (id: string) => void;
}

/** A text that no code fits, and the code that somebody gives it. */
export function UnmatchedDiagnosisRow(props: UnmatchedDiagnosisRowProps) {
  const { diagnosis, names, isOpen, onOpen, onClose, onResolved } = props;
  const { _id, facilityId, occurrenceCount = 0 } = diagnosis;
  const close = () => onClose(_id);
  return (
    <Table.Tr>
      <Table.Td>{diagnosis.diagnosisText || '—'}</Table.Td>
      <Table.Td>
        <Tag color={GRADES[occurrenceGrade(occurrenceCount)]}>{occurrenceCount}x</Tag>
      </Table.Td>
      <Table.Td>{formatMappingDate(diagnosis.firstSeen) || '—'}</Table.Td>
      <Table.Td>{formatMappingDate(diagnosis.lastSeen) || '—'}</Table.Td>
      <Table.Td>
        {diagnosis.facilityName ||
          names.facilities.get(facilityId) ||
          (facilityId ? `${facilityId.slice(0, 8)}...` : shortId(''))}
      </Table.Td>
      <Table.Td className="scl-resolve">
        {diagnosis.isReviewed ? (
          `Resolved: ${diagnosis.resolvedIcd10Code}`
        ) : isOpen ? (
          <CodeEntry
            names={names}
            text={diagnosis.diagnosisText}
            onCancel={close}
            send={code =>
              surveillanceApiClient.resolveUnmatchedDiagnosis(_id, {
                resolvedIcd10Code: code,
                isReviewed: true,
              })
            }
            onDone={() => {
              close();
              onResolved(_id);
            }}
          />
        ) : (
          maySurveillance('decide') && (
            <Button
              size="compact-sm"
              variant="default"
              aria-label={`Resolve ${diagnosis.diagnosisText}`}
              onClick={() => onOpen(_id)}
            >
              Resolve
            </Button>
          )
        )}
      </Table.Td>
    </Table.Tr>
  );
}

interface CodeEntryProps {
  names: SurveillanceNames;
  text: string;
  send: (code: string) => Promise<unknown>;
  onDone: () => void;
  onCancel: () => void;
}

function CodeEntry({ names, text, send, onDone, onCancel }: CodeEntryProps) {
  const [typed, setTyped] = useState('');
  const code = typed.trim().toUpperCase();
  useUnsaved(code !== '');
  const resolve = useAction(send, {
    done: `${text}: resolved`,
    onDone,
    failed: 'It could not be resolved.',
    about: `the code of ${text}`,
  });
  return (
    <>
      <span>
        <TextInput
          size="xs"
          w={120}
          aria-label={`ICD-10 code of ${text}`}
          placeholder="ICD code..."
          autoFocus
          disabled={resolve.busy}
          value={typed}
          onChange={event => setTyped(event.currentTarget.value)}
          onKeyDown={event => {
            if (event.key === 'Escape') onCancel();
            if (event.key === 'Enter' && code) void resolve.run(code);
          }}
        />
        <Button size="compact-sm" variant="default" onClick={onCancel}>
          Cancel
        </Button>
      </span>
      <MeaningOf code={code} names={names} />
      <ActionError of={resolve} mb={0} mt={4} />
    </>
  );
}

/** What the surveillance server knows of a code, so that a slip of the finger is seen before it is sent. */
function MeaningOf({ code, names }: { code: string; names: SurveillanceNames }) {
  const [settled] = useDebouncedValue(code, 250);
  const known = useLoaded({
    choice: [settled],
    when: settled.length >= 3,
    load: async signal => {
      const answer = await surveillanceApiClient.listSyndromeMappings(
        { search: settled, limit: 5 },
        { signal },
      );
      return normalizeSyndromeMapping.list(answer);
    },
  });
  if (code.length < 3) return <small>Enter saves the code.</small>;
  if (settled !== code || known.loading) return <small>…</small>;
  if (!known.data) return <small>What this code stands for could not be looked up.</small>;
  const own = known.data.find(mapping => mapping.code === code);
  if (own)
    return (
      <small role="status">
        <b>{own.description || own.syndrome}</b>
        {own.status === 'active'
          ? ` · counts for ${nameOfCode(own.programCode, names) || '—'}`
          : ' · counts for no programme yet'}
      </small>
    );
  const [like] = known.data;
  return (
    <small role="status" data-unknown>
      No mapping for {code}
      {like && `; there is ${like.code}, ${like.description}`}. Its cases count for nothing until it has one.
    </small>
  );
}
