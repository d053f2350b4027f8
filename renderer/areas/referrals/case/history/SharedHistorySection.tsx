/*
 * Shows which part of a patient's record was shared with a referral and lets those permitted
 * change it. `history` is loaded every 30 seconds and again through `useRefreshed`; its packet or,
 * before there is one, its requested scope gives the line under the title. `ScopeForm` opens in
 * place of the change button, sends the new scope and then reloads the history, while `onChanged`
 * tells the owner of the section. The form keeps the history it was opened with apart from the one
 * that goes on being reloaded.
 */
import { Button, Group, Select } from '@mantine/core';
import { useState } from 'react';
import { idOf } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import {
  type HistoryScope,
  includesBodyMaps,
  presetLabel,
  SHARING_PRESETS,
  toHistoryScopePayload,
} from '../../services/historyScope';
import type { ReferralHistory } from '../../services/referral';
import { referralsService } from '../../services/referralsService';
import { useRefreshed } from '../../shared/useRefreshed';
import { ShareBodyMapsCheckbox } from '../../sharing/ShareBodyMapsCheckbox';
import { SharedHistoryViewer } from '../../sharing/SharedHistoryViewer';
import { CaseSection } from '../CaseSection';

interface SharedHistorySectionProps {
  referralId: string;
  refreshKey?: unknown;
  onChanged: () => void;
}

/**
 * What was really sent counts before what was asked for. With neither there is no scope, and the
 * section stays hidden.
 */
const scopeOf = ({ packet, requestedScope }: ReferralHistory): HistoryScope | undefined =>
  packet?.scope ?? requestedScope;

/** "Recent + body maps · version 2 · 5 Apr 2026, 09:05 · new results still shared" */
function historyLine(history: ReferralHistory): string {
  const { packet, liveShare } = history;
  const scope = scopeOf(history);
  const preset = presetLabel(scope?.preset);
  // A packet without a version number counts as version 1. Without a packet the line has two
  // parts, such as "Recent · waiting for Admin approval before it is sent".
  const sent = packet
    ? [
        `${preset}${includesBodyMaps(scope) ? ' + body maps' : ''}`,
        `version ${packet.version ?? 1}`,
        formatDateTime(packet.createdAt),
      ]
    : [preset, 'waiting for Admin approval before it is sent'];
  // Without a live share this is no text at all, and the filter below drops it together with its
  // separator.
  const live = liveShare && (liveShare.active ? 'new results still shared' : 'live sharing ended');
  return [...sent, live].filter(Boolean).join(' · ');
}

/** Which part of the record went along, and a way to share more or less of it. */
export function SharedHistorySection({ referralId, refreshKey, onChanged }: SharedHistorySectionProps) {
  const [isChanging, setIsChanging] = useState(false);
  const history = useLoaded({
    choice: [referralId],
    // `null` means "loaded, and there is none", which keeps it apart from the `undefined` of a
    // load that has not answered yet; the test before the rendering relies on that.
    load: async signal => (await referralsService.getHistory(referralId, signal)) ?? null,
    // What the other facility has taken back must not stay readable here.
    every: 30_000,
  });
  useRefreshed(history, refreshKey);
  // `undefined` passes so that `Loaded` can show the progress or the failure. A `null` answer, or
  // a history with neither a sent nor a requested scope, hides the whole section.
  if (history.data !== undefined && !(history.data && scopeOf(history.data))) return null;
  return (
    <CaseSection title="Shared history" sub={history.data && historyLine(history.data)}>
      <Loaded from={history} failed="The shared history could not be loaded.">
        {known =>
          known && (
            <>
              {known.packet && (
                <SharedHistoryViewer
                  compact
                  snapshot={known.packet.snapshot}
                  withheldCount={known.packet.withheldCount}
                />
              )}
              {known.canChangeScope && !isChanging && (
                <div className="rf-tools">
                  <Button size="xs" variant="default" onClick={() => setIsChanging(true)}>
                    Change what is shared
                  </Button>
                </div>
              )}
              {isChanging && (
                <ScopeForm
                  referralId={referralId}
                  history={known}
                  reload={history}
                  onClose={() => setIsChanging(false)}
                  onSaved={() => {
                    // Unmounts the form, so opening it again starts from the scope that is then
                    // known and not from the old choices.
                    setIsChanging(false);
                    onChanged();
                  }}
                />
              )}
            </>
          )
        }
      </Loaded>
    </CaseSection>
  );
}

interface ScopeFormProps {
  referralId: string;
  history: ReferralHistory;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
  onSaved: () => void;
}

function ScopeForm({ referralId, history, reload, onClose, onSaved }: ScopeFormProps) {
  // Worked out anew on each render, so saving compares the chosen preset with the latest history,
  // while `first` stays as it was on opening.
  const present = scopeOf(history);
  // It is loaded anew while the form is open: what a colleague took back since must not pass for known.
  const [first] = useState(history);
  // The initial values are read once, when the form mounts; a reload behind the form does not
  // overwrite what the user has picked. Where no preset is known, the choice starts at `episode`.
  const [preset, setPreset] = useState(present?.preset ?? 'episode');
  const [bodyMaps, setBodyMaps] = useState(includesBodyMaps(present));
  // Choosing another preset sends just that preset and the body maps tick. Keeping the present
  // one, say `custom` with its sections, and ticking body maps sends the same scope again with
  // only `bodyMaps` replaced.
  const save = useAction(
    () => {
      // The present choice keeps its sections and dates: without them it would shrink to the safety summary.
      const scope = preset === present?.preset ? { ...present, bodyMaps } : { preset, bodyMaps };
      // Built before the call because its `includeSensitive` is also passed as an argument of its
      // own, where a missing flag becomes `false`. `first` goes along as the history the user had
      // in view when opening the form.
      const payload = toHistoryScopePayload(scope);
      // Sensitive information stands in it only where the patient agreed to it before.
      return referralsService.changeHistoryScope(
        referralId,
        payload,
        Boolean(payload.includeSensitive),
        first,
      );
    },
    {
      done: 'The receiving facility gets the new version',
      failed: 'Could not change the sharing.',
      reload,
      onDone: onSaved,
    },
  );
  // This form cannot pick single sections, so `custom` is offered only where the scope already is
  // custom and there are earlier sections to keep.
  const offered = SHARING_PRESETS.filter(({ key }) => key !== 'custom' || present?.preset === 'custom');
  return (
    <div className="rf-step rf-fields">
      <Select
        label="Share"
        allowDeselect={false}
        disabled={save.busy}
        data={offered.map(({ key, label, help }) => ({
          value: key,
          label: key === 'custom' ? 'Custom — the sections chosen before' : `${label} — ${help}`,
        }))}
        value={preset}
        onChange={value => setPreset(value ?? preset)}
      />
      <ShareBodyMapsCheckbox
        patientId={history.patientId || idOf(history.packet?.snapshot?.patient)}
        checked={bodyMaps}
        onChange={setBodyMaps}
        disabled={save.busy}
      />
      <p className="rf-hint">
        The receiving facility gets a new version; live sharing follows. Sharing more than clinicians may
        share alone needs an Admin.
      </p>
      <ActionError of={save} mb={0} />
      <Group justify="flex-end" gap="xs">
        <Button variant="default" disabled={save.busy} onClick={onClose}>
          Cancel
        </Button>
        <Button loading={save.busy} onClick={() => save.run()}>
          Save
        </Button>
      </Group>
    </div>
  );
}
