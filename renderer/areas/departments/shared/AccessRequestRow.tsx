/*
 * Shows one request for access to a department with the controls to answer it. The row has two
 * faces, ruled by whether a note exists: first a preset with Approve and Reject…, then a field for
 * the note with the final Reject. It calls no service itself; the answer goes to the parent
 * through onApprove or onReject, and the parent reports progress back through busy and waits.
 */
import { Button, Group, Select, TextInput } from '@mantine/core';
import { useState } from 'react';
import { formatDay } from '#core/kit/dates';
import { Row } from '#ui/page/Rows';
import { PersonAvatar } from '#ui/people/PersonAvatar';
import type { DepartmentAccessRequest } from '../services/workspace/people';
import { DEPARTMENT_MEMBER_ROLES } from '../vocabulary';

/**
 * The keys of the role vocabulary are the values handed to onApprove, and the labels are only
 * shown. A role added to the vocabulary becomes a choice here without further change.
 */
export const PRESETS = Object.entries(DEPARTMENT_MEMBER_ROLES).map(([value, { label }]) => ({
  value,
  label,
}));

/** Who asks, by whatever names them. */
export const requesterName = (request: DepartmentAccessRequest): string =>
  request.displayName ||
  [request.firstName, request.lastName].filter(Boolean).join(' ') ||
  request.requesterName ||
  request.username ||
  request.email ||
  '—';

interface AccessRequestRowProps {
  request: DepartmentAccessRequest;
  /**
   * This request is being answered: the button of the current face shows progress, and the preset
   * can't be changed meanwhile.
   */
  busy: boolean;
  /** While another one is answered, this one can't be. */
  waits: boolean;
  /** Without a preset their role decides. */
  onApprove: (preset?: string) => void;
  /**
   * The note arrives trimmed, and one of blanks only arrives as undefined.
   */
  onReject: (note?: string) => void;
}

/** Somebody who wants to use a department's workspace, and the answer to it. */
export function AccessRequestRow({ request, busy, waits, onApprove, onReject }: AccessRequestRowProps) {
  // An empty string stands for "their role decides", as the select needs a value for that choice.
  // Approve turns it into undefined.
  const [preset, setPreset] = useState('');
  // Undefined means that rejecting has not begun; an empty string means the field is open with
  // nothing written yet. The test must stay "=== undefined", since a test for truth would close
  // the field as soon as its text was deleted.
  const [note, setNote] = useState<string>();
  const name = requesterName(request);
  const asked = [request.roles || '—', formatDay(request.createdAt)];
  // Added only when there is an end date, so the joined line has two parts or three.
  if (request.lapsesAt) asked.push(`lapses on ${formatDay(request.lapsesAt)}`);
  return (
    <Row
      icon={<PersonAvatar name={name} />}
      title={name}
      detail={
        <>
          {asked.join(' · ')}
          {request.reason && <div>“{request.reason}”</div>}
        </>
      }
    >
      {note === undefined ? (
        <Group gap="xs" wrap="nowrap">
          <Select
            aria-label={`Preset for ${name}`}
            size="xs"
            w={170}
            data={[{ value: '', label: 'Preset from their role' }, ...PRESETS]}
            value={preset}
            onChange={chosen => setPreset(chosen ?? '')}
            allowDeselect={false}
            disabled={busy}
          />
          <Button size="xs" loading={busy} disabled={waits} onClick={() => onApprove(preset || undefined)}>
            Approve
          </Button>
          <Button size="xs" variant="default" disabled={busy} onClick={() => setNote('')}>
            Reject…
          </Button>
        </Group>
      ) : (
        <Group gap="xs" wrap="nowrap">
          <TextInput
            aria-label={`Note to ${name}`}
            placeholder="Note to them (optional)"
            size="xs"
            w={220}
            value={note}
            onChange={event => setNote(event.currentTarget.value)}
            autoFocus
          />
          <Button
            size="xs"
            color="red"
            loading={busy}
            disabled={waits}
            onClick={() => onReject(note.trim() || undefined)}
          >
            Reject
          </Button>
          <Button size="xs" variant="default" onClick={() => setNote(undefined)}>
            Cancel
          </Button>
        </Group>
      )}
    </Row>
  );
}
