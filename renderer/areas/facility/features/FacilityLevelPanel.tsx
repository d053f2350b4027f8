import { Alert, Button, Group, Select, Text, Textarea } from '@mantine/core';
import { useState } from 'react';
import { type LevelChangePreview, levelChangePreviewOf, levelScheme } from '#core/access/policyRecords';
import { describePolicyError, facilityFeatureAdminService } from '#core/access/policyServices';
import { expectList, type Fields } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { CellLines } from '#ui/table/CellLines';
import { dayColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import { LevelChangeDiff } from '../shared/LevelChangeDiff';
import {
  type FacilityLevelRequest,
  type FacilityLevelSummary,
  levelNamed,
  MIN_JUSTIFICATION,
  type ScheduledLevelChange,
} from './facilityFeatures';
import { RequestStatus } from './RequestStatus';

interface FacilityLevelPanelProps {
  summary: FacilityLevelSummary | undefined;
  levelRequests: readonly FacilityLevelRequest[];
  scheduled: ScheduledLevelChange | undefined;
  canWrite: boolean;
  /** Says what is done, and loads the page anew. */
  onChanged: (notice: string) => unknown;
  setError: (text: string) => void;
}

const loadSchemes = async () =>
  expectList<Fields>(await facilityFeatureAdminService.listSchemes(), 'schemes').map(levelScheme);

const NO_CHANGE = { scheme: '', level: '', justification: '' };

/** The facility's service level: what is planned, and the wish for another one. */
export function FacilityLevelPanel(props: FacilityLevelPanelProps) {
  const { summary, levelRequests, scheduled, canWrite, onChanged, setError } = props;
  const loaded = useLoaded({ load: loadSchemes });
  const schemes = loaded.data ?? [];
  const [form, setForm] = useState<typeof NO_CHANGE>();
  // What an answer is about may have been changed before it came.
  const [looked, setLooked] = useState<{ of: string; preview: LevelChangePreview }>();
  const target = `${form?.scheme} ${form?.level}`;
  const preview = looked?.of === target ? looked.preview : undefined;
  useUnsaved(Boolean(form?.justification.trim()));
  const nameOf = (scheme: string, level: number | undefined) => levelNamed(schemes, scheme, level);
  const options = {
    done: false as const,
    onFailed: (error: unknown) => setError(describePolicyError(error)),
  };

  const withdraw = useAction(async (request: FacilityLevelRequest) => {
    await facilityFeatureAdminService.withdrawLevelRequest(request._id);
    await onChanged('Level change request withdrawn.');
  }, options);
  const look = useAction(async () => {
    if (!form?.scheme || !form.level) throw new Error('Choose the new level.');
    const answer = await facilityFeatureAdminService.previewLevelRequest(form.scheme, Number(form.level));
    setLooked({ of: target, preview: levelChangePreviewOf(answer) });
    setError('');
  }, options);
  const send = useAction(async () => {
    if (!form) return;
    const justification = form.justification.trim();
    if (justification.length < MIN_JUSTIFICATION)
      throw new Error(
        'Please explain the change (at least 10 characters) — e.g. the Ministry reference for the upgrade.',
      );
    await facilityFeatureAdminService.createLevelRequest(form.scheme, Number(form.level), justification);
    setForm(undefined);
    setLooked(undefined);
    await onChanged(
      `Request to move to ${nameOf(form.scheme, Number(form.level))} sent to the Level Authority.`,
    );
  }, options);
  const isBusy = withdraw.busy || look.busy || send.busy;

  const open = levelRequests.find(({ status }) => status === 'pending');
  const chosen = schemes.find(({ schemeCode }) => schemeCode === form?.scheme);
  const levels = (chosen?.levels ?? []).filter(
    ({ levelValue }) => form?.scheme !== summary?.levelScheme || levelValue !== summary?.serviceLevel,
  );
  const change = (changes: Partial<typeof NO_CHANGE>) => {
    setForm(before => before && { ...before, ...changes });
    // What was looked at is no preview of anything else.
    if (changes.justification === undefined) setLooked(undefined);
  };
  return (
    <div className="ff-level">
      {scheduled && (
        <Alert color="info">
          Scheduled by the Level Authority: this facility's level changes to{' '}
          {scheduled.toLabel || nameOf(scheduled.toScheme, scheduled.toLevel)} on{' '}
          {formatDay(scheduled.effectiveFrom, 'long')}. Modules switch on or off automatically on that day.
        </Alert>
      )}
      {open && (
        <Group gap="sm">
          <Tag color="warning">
            Level change requested: {nameOf(open.toScheme, open.toLevel)} — awaiting the Level Authority
          </Tag>
          {canWrite && (
            <Button size="xs" variant="default" disabled={isBusy} onClick={() => withdraw.run(open)}>
              Withdraw
            </Button>
          )}
        </Group>
      )}
      {!open && !form && canWrite && (
        <Button
          size="xs"
          variant="default"
          onClick={() => {
            setError('');
            const own = schemes.find(({ schemeCode }) => schemeCode === summary?.levelScheme);
            setForm({ ...NO_CHANGE, scheme: own?.schemeCode ?? '' });
          }}
        >
          Request level change
        </Button>
      )}
      {form && (
        <div className="ff-change">
          <Group align="end" gap="sm">
            <Select
              label="Classification scheme"
              placeholder="Select scheme"
              error={!loaded.data && !loaded.loading && 'The schemes could not be loaded.'}
              w={280}
              data={schemes.map(({ schemeCode, name }) => ({ value: schemeCode, label: name }))}
              value={form.scheme || null}
              onChange={scheme => change({ scheme: scheme ?? '', level: '' })}
            />
            <Select
              label="New level"
              placeholder="Select new level"
              w={280}
              disabled={!form.scheme}
              data={levels.map(({ levelValue, levelCode, label }) => ({
                value: String(levelValue),
                label: `${levelCode} — ${label}`,
              }))}
              value={form.level || null}
              onChange={level => change({ level: level ?? '' })}
            />
            {!loaded.data && !loaded.loading && (
              <Button variant="default" loading={loaded.refreshing} onClick={loaded.reload}>
                Try again
              </Button>
            )}
            <Button variant="default" disabled={isBusy} onClick={() => look.run()}>
              Preview
            </Button>
            <Button
              variant="subtle"
              onClick={() => {
                setForm(undefined);
                setLooked(undefined);
              }}
            >
              Cancel
            </Button>
          </Group>
          {preview && (
            <>
              <LevelChangeDiff preview={preview} />
              <Textarea
                aria-label="Why should the level change?"
                placeholder="Why should the level change? (Ministry gazette / letter reference, new services, accreditation…)"
                autosize
                minRows={2}
                value={form.justification}
                onChange={event => change({ justification: event.currentTarget.value })}
              />
              <Group gap="sm">
                <Button disabled={isBusy} onClick={() => send.run()}>
                  Send request
                </Button>
                <Text size="sm" c="gray.7">
                  Nothing changes until the Level Authority approves.
                </Text>
              </Group>
            </>
          )}
        </div>
      )}
      {levelRequests.length > 0 && (
        <DataTable
          label="Level changes"
          rows={levelRequests}
          columns={[
            {
              id: 'change',
              title: 'Level change',
              value: row => row.toLevel,
              align: 'left',
              cell: row => (
                <CellLines>
                  {row.fromScheme ? nameOf(row.fromScheme, row.fromLevel) : 'No level'} →{' '}
                  {nameOf(row.toScheme, row.toLevel)}
                  <small>{row.justification}</small>
                </CellLines>
              ),
            },
            dayColumn('at', 'Requested', (row: FacilityLevelRequest) => row.createdAt, { width: 120 }),
            {
              id: 'status',
              title: 'Status',
              value: row => row.status,
              cell: row => <RequestStatus of={row.status} />,
              width: 120,
            },
            { id: 'note', title: 'Decision note', value: row => row.decisionNote || '—' },
          ]}
        />
      )}
    </div>
  );
}
