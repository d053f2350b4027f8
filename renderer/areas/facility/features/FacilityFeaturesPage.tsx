/*
 * Draws the settings page on which a facility sees the modules of its service level, switches
 * those that it may change and asks for others. The loaded details pass through useWritten, so the
 * answer to a state change can be taken in directly, while sending or withdrawing a request loads
 * the details again. Each row gets at most one kind of control from action, chosen by pending
 * request, rights and state. The three banner actions share one busy flag that disables these
 * controls while any of them runs.
 */
import { Alert, Button, Group, Select, Text, Textarea } from '@mantine/core';
import { useState } from 'react';
import { refreshFacilityFeatures } from '#core/access/features';
import { facilityFeatureAdminService } from '#core/access/policyServices';
import { formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { ShownBanners, useBannerAction, useBannerLoad, useBanners } from '#ui/data/banners';
import { LoadFailed } from '#ui/data/Loaded';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { dayColumn, twoLines } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import { useWritten } from '../shared/useWritten';
import { FacilityLevelPanel } from './FacilityLevelPanel';
import {
  CHOSEN_STATES,
  type ChosenState,
  type FacilityFeatureRequest,
  type FacilityFeatureRow,
  type FacilityLevelSummary,
  FEATURE_AVAILABILITY_LABELS,
  FEATURE_STATE_LABELS,
  FEATURE_STATE_REASONS,
  facilityFeatureDetailsOf,
  featuresByCategory,
  isFacilitySuperAdmin,
  loadFeatureDetails,
  MIN_JUSTIFICATION,
} from './facilityFeatures';
import { RequestStatus } from './RequestStatus';
import { StateReasonDialog } from './StateReasonDialog';
import './facility-features.css';

/**
 * In lower case because it is set into the middle of sentences, such as the notice after a change.
 */
const stateInWords = (state: string) => FEATURE_STATE_LABELS.label(state).toLowerCase();
/**
 * Built once from CHOSEN_STATES: the select offers only what a user may set, not the locked states
 * that a feature can also have.
 */
const STATES = CHOSEN_STATES.map(value => ({ value, label: FEATURE_STATE_LABELS.label(value) }));

/**
 * Used only for a facility with an assigned level. The hint that only the Super Admin can change
 * features stands here, so that someone without that right learns why the rows lack controls.
 */
const LevelLine = ({ of: summary, canWrite }: { of: FacilityLevelSummary; canWrite: boolean }) => (
  <div>
    <Group gap="sm">
      <Text fw={600}>
        {summary.levelCode} · {summary.levelLabel}
      </Text>
      <Text size="sm" c="gray.7">
        {summary.schemeName}
      </Text>
      {summary.provisional && <Tag color="warning">Provisional — awaiting confirmation</Tag>}
      {summary.designations.map(({ designationType, label, levelLabel, validTo }) => (
        <Tag
          key={designationType}
          color="info"
          title={validTo ? `Valid until ${formatDay(validTo)}` : undefined}
        >
          {label}: {levelLabel}
        </Tag>
      ))}
    </Group>
    {!canWrite && (
      <Text size="sm" c="gray.7" mt={4}>
        Only the facility Super Admin can change features.
      </Text>
    )}
  </div>
);

interface RequestFormProps {
  busy: boolean;
  /**
   * Receives the trimmed text, which may still be too short: the length is checked by the page's
   * request action.
   */
  onSend: (justification: string) => void;
  onCancel: () => void;
}

function RequestForm({ busy, onSend, onCancel }: RequestFormProps) {
  // The text lives in this form and is lost when it is taken away, which happens on cancel, after
  // a successful request, or when another row's form is opened.
  const [text, setText] = useState('');
  // Blanks alone do not count as something worth keeping.
  useUnsaved(text.trim() !== '');
  return (
    <div className="ff-request">
      <Textarea
        aria-label="Why does the facility need this module?"
        placeholder="Why does the facility need this module? (staffing, equipment, catchment…)"
        autoFocus
        autosize
        minRows={2}
        value={text}
        onChange={event => setText(event.currentTarget.value)}
      />
      <Group gap="xs" mt="xs">
        <Button size="xs" disabled={busy} onClick={() => onSend(text.trim())}>
          Send request
        </Button>
        <Button size="xs" variant="default" onClick={onCancel}>
          Cancel
        </Button>
      </Group>
    </div>
  );
}

/** Which modules the facility's level gives, and what it makes of them. */
export function FacilityFeaturesPage(frame: ScreenProps) {
  // One set of banners serves loading, the three actions and the level panel, so their messages
  // appear in one place at the top.
  const banners = useBanners();
  const { setError, setNotice } = banners;
  const prompt = usePrompt();
  const loaded = useBannerLoad(setError, { load: loadFeatureDetails, changes: ['facility-features'] });
  // The second value takes the answer of a write and the parser turns it into details, so the
  // table can follow a change without a separate load being started here.
  const [details, written] = useWritten(loaded, facilityFeatureDetailsOf);
  // The key of the feature whose request form is open, or empty for none; a single value means
  // that no two forms are open together.
  const [asking, setAsking] = useState('');
  // Decides what is offered on this page: without it, rows show at most a pending request and no
  // button.
  const canWrite = isFacilitySuperAdmin(frame.user);

  const change = useBannerAction(banners, async (feature: FacilityFeatureRow, state: ChosenState) => {
    // Compares with the same value that the select shows, so choosing the current state again
    // neither asks for a reason nor sends anything.
    if (state === (feature.setting?.state || feature.state)) return;
    const { label, featureKey } = feature;
    // Enabling needs no reason and sends an empty one; any other state opens the dialog first.
    const reason =
      state === 'enabled'
        ? ''
        : await prompt.show<string>(answer => (
            <StateReasonDialog label={label} state={stateInWords(state)} answer={answer} />
          ));
    // Undefined means that the dialog was left without an answer, and the change is dropped. The
    // test must not be for a falsy value, or enabling, whose reason is an empty string, would stop
    // here as well.
    if (reason === undefined) return;
    // Only the service call is awaited here: if it fails, nothing below runs and no success is
    // announced. Taking in the answer is not waited for.
    void written(await facilityFeatureAdminService.setFeature(featureKey, state, reason));
    // The module is changed by now, whether or not this page hears of it at once.
    await refreshFacilityFeatures().catch(() => {});
    // Uses the state that was asked for, not one read back from the answer.
    return `"${label}" is now ${stateInWords(state)}.`;
  });
  const request = useBannerAction(
    banners,
    async ({ featureKey, label }: FacilityFeatureRow, justification: string) => {
      // Thrown before anything is sent, so the form stays open with its text and the user can add
      // to it. The text arrives trimmed, so blanks do not help to reach the minimum.
      if (justification.length < MIN_JUSTIFICATION)
        throw new Error('Please explain why the facility needs this module (at least 10 characters).');
      await facilityFeatureAdminService.createRequest(featureKey, justification);
      // Closes the form only after the request has been accepted; after a failure the typed text
      // is still there.
      setAsking('');
      return `Request for "${label}" sent to the Level Authority.`;
    },
    { reload: loaded },
  );
  // Needs no form or confirmation: the row already carries the id of its pending request, and the
  // reload afterwards brings the row up to date.
  const withdraw = useBannerAction(
    banners,
    async ({ pendingRequestId, label }: FacilityFeatureRow) => {
      await facilityFeatureAdminService.withdrawRequest(pendingRequestId);
      return `Request for "${label}" withdrawn.`;
    },
    { reload: loaded },
  );
  // Each saves one module at a time: what is pressed beside it meanwhile would be lost.
  const isBusy = change.busy || request.busy || withdraw.busy;

  // The order of the tests matters. A pending request comes first and is shown to everyone, though
  // only a writer can withdraw it; then readers are sent away, and only after that do changing and
  // requesting come into question.
  const action = (feature: FacilityFeatureRow) => {
    const { label, featureKey, pendingRequestId, canChange, canRequest, setting, state } = feature;
    // Tested by prefix, so every state that begins with "locked" rules out the select, even where
    // canChange is set.
    const isLocked = state.startsWith('locked');
    if (pendingRequestId)
      return (
        <Group gap="xs">
          <Tag color="warning">Request pending</Tag>
          {canWrite && (
            <Button size="xs" variant="default" disabled={isBusy} onClick={() => withdraw.run(feature)}>
              Withdraw
            </Button>
          )}
        </Group>
      );
    if (!canWrite) return null;
    // The select shows the facility's own setting where there is one, and otherwise the state that
    // results without it. Since it is bound to the loaded data, a cancelled or failed change
    // leaves the old value standing.
    if (canChange && !isLocked)
      return (
        <Select
          aria-label={`Set ${label}`}
          w={130}
          allowDeselect={false}
          data={STATES}
          disabled={isBusy}
          value={setting?.state || state}
          onChange={next => next && change.run(feature, next as ChosenState)}
        />
      );
    // The button disappears while this row's form is open, as the form has its own buttons; other
    // rows keep theirs.
    if (canRequest && asking !== featureKey)
      return (
        <Button size="xs" variant="default" disabled={isBusy} onClick={() => setAsking(featureKey)}>
          Request access
        </Button>
      );
    // Reached by a writer when the module can neither be changed nor requested, or while its
    // request form is open.
    return null;
  };
  // Alike in all categories, or their columns would not stand below each other.
  const hasActions = canWrite || details?.features.some(each => each.pendingRequestId);
  // Gets the features of one category to draw and, beside them, all features, because the reason
  // for a state may lie with a module of another category.
  const table = (features: readonly FacilityFeatureRow[], all: readonly FacilityFeatureRow[]) => (
    <table className="ff-modules">
      <thead>
        <tr>
          <th>Module</th>
          <th>At your level</th>
          <th>Status</th>
          {hasActions && <th>Action</th>}
        </tr>
      </thead>
      <tbody>
        {features.map(feature => {
          // May be empty, in which case no line is added under the label.
          const reason = FEATURE_STATE_REASONS(feature, all);
          return (
            <tr key={feature.featureKey}>
              <td>
                {feature.label}
                {reason && <small>{reason}</small>}
                {asking === feature.featureKey && (
                  <RequestForm
                    busy={isBusy}
                    onSend={text => request.run(feature, text)}
                    onCancel={() => setAsking('')}
                  />
                )}
              </td>
              <td>
                {feature.isBuilt ? (
                  <FEATURE_AVAILABILITY_LABELS.Badge of={feature.availability} />
                ) : (
                  <Tag color={FEATURE_AVAILABILITY_LABELS.color('unavailable')}>Coming later</Tag>
                )}
              </td>
              <td>
                <FEATURE_STATE_LABELS.Badge of={feature.state} />
              </td>
              {hasActions && <td>{action(feature)}</td>}
            </tr>
          );
        })}
      </tbody>
    </table>
  );
  // Can be missing while details are not loaded, so what depends on it below is guarded.
  const summary = details?.summary;
  // A failed load takes the place of the cards only while there are no details at all; once some
  // are present they stay visible. The tables by category need a summary that is not legacy:
  // without an assigned level there is only the notice, the level panel and any requests.
  return (
    <AdminDashboardShell {...frame} activePage="settings" breadcrumbItems={['Settings', 'Facility Features']}>
      <PageHeader
        title="Facility Features"
        detail="Your facility's service level decides which modules are available. You can switch included and optional modules on or off; modules above your level can be requested from the Level Authority."
      >
        <Button variant="default" onClick={() => frame.onNavigate('settings')}>
          Back to settings
        </Button>
      </PageHeader>
      <ShownBanners of={banners} />
      {loaded.loading && <Text role="status">Loading…</Text>}
      {!details && !loaded.loading && (
        <LoadFailed
          what="The facility’s modules could not be loaded."
          error={loaded.error}
          onRetry={loaded.reload}
          busy={loaded.refreshing}
        />
      )}
      {details && (
        <div className="ff-cards">
          <PageCard>
            {summary?.legacy && (
              <Alert color="info" mb="md">
                No service level is assigned to this facility, so every module is available as before. The
                Level Authority can assign a level — you can request one below; nothing changes until it is
                approved.
              </Alert>
            )}
            {summary && !summary.legacy && <LevelLine of={summary} canWrite={canWrite} />}
            <FacilityLevelPanel
              summary={summary}
              levelRequests={details.levelRequests}
              scheduled={details.scheduled}
              canWrite={canWrite}
              setError={setError}
              onChanged={notice => {
                // The panel reports its own success here: an older error is cleared, the notice
                // shown, and the promise of the reload returned so that the panel can wait for
                // fresh data.
                setError('');
                setNotice(notice);
                return loaded.reload();
              }}
            />
          </PageCard>
          {summary &&
            !summary.legacy &&
            featuresByCategory(details.features).map(([category, features]) => (
              <PageCard key={category} title={category || 'Other'} flush>
                {table(features, details.features)}
              </PageCard>
            ))}
          {details.requests.length > 0 && (
            <PageCard title="Requests" flush>
              <DataTable
                label="Requests"
                rows={details.requests}
                columns={[
                  {
                    id: 'module',
                    title: 'Module',
                    // The value is the bare key, while the cell looks up the label among the
                    // features and falls back to the key if the module is no longer listed.
                    value: row => row.featureKey,
                    cell: twoLines(
                      row =>
                        details.features.find(each => each.featureKey === row.featureKey)?.label ??
                        row.featureKey,
                      row => row.justification,
                    ),
                  },
                  dayColumn('at', 'Requested', (row: FacilityFeatureRequest) => row.createdAt, {
                    width: 130,
                  }),
                  {
                    id: 'status',
                    title: 'Status',
                    // The plain status is the column's value, and the badge is only how it is
                    // drawn.
                    value: row => row.status,
                    cell: row => <RequestStatus of={row.status} />,
                    width: 130,
                  },
                  { id: 'note', title: 'Decision note', value: row => row.decisionNote || '—' },
                ]}
              />
            </PageCard>
          )}
        </div>
      )}
    </AdminDashboardShell>
  );
}
