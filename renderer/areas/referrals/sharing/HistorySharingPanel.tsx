import { Checkbox, Select, Stack, Text } from '@mantine/core';
import { useDebouncedValue } from '@mantine/hooks';
import { useEffect, useRef } from 'react';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { ChoiceChips } from '#ui/inputs/ChoiceChips';
import { DateInput } from '#ui/inputs/DateInput';
import type { ReferralConsent } from '../composer/referralDraft';
import {
  buildHistoryScope,
  type HistoryScope,
  includesBodyMaps,
  isWiderPreset,
  PRESET_EXCLUDED_SECTIONS,
  SHARING_PRESETS,
  toggleListValue,
  toHistoryScopePayload,
} from '../services/historyScope';
import type { HistoryPreview, ReferralSettings } from '../services/referral';
import { referralsService } from '../services/referralsService';
import { CONSENT_METHODS } from '../vocabulary';
import { ShareBodyMapsCheckbox } from './ShareBodyMapsCheckbox';
import { SharedHistoryViewer } from './SharedHistoryViewer';

interface HistorySharingPanelProps {
  patientId: string;
  priority?: string;
  /** "external" for a facility outside the network, "back_referral" for a patient who returns. */
  pathway?: string;
  scope?: HistoryScope;
  onScopeChange: (scope: HistoryScope) => void;
  consent?: ReferralConsent;
  onConsentChange: (consent: ReferralConsent) => void;
  isAdmin: boolean;
  onPreview?: (preview: HistoryPreview | undefined) => void;
}

function usualPreset(settings: ReferralSettings | undefined, priority?: string, pathway?: string): string {
  const presets = settings?.defaultPresets ?? {};
  const usual =
    priority === 'emergency'
      ? presets.emergency
      : pathway === 'back_referral'
        ? presets.back_referral
        : presets.inter_facility;
  return usual || 'episode';
}

/** How much of the history goes along, with whose agreement, and what the other side will see of it. */
export function HistorySharingPanel(props: HistorySharingPanelProps) {
  const { priority, pathway, scope, onScopeChange } = props;
  const rules = useLoaded({ load: signal => referralsService.getReferralSettings(signal) });
  const settled = rules.data !== undefined || rules.error !== null;
  const usual = settled && !scope ? usualPreset(rules.data?.settings, priority, pathway) : undefined;
  const latest = useRef(onScopeChange);
  useEffect(() => {
    latest.current = onScopeChange;
  });
  useEffect(() => {
    if (usual) latest.current(buildHistoryScope(usual));
  }, [usual]);

  if (!scope) {
    return (
      <Text size="sm" role="status">
        Loading sharing options…
      </Text>
    );
  }
  return <Sharing {...props} scope={scope} rules={rules.data} />;
}

type SharingProps = HistorySharingPanelProps & {
  scope: HistoryScope;
  rules: Awaited<ReturnType<typeof referralsService.getReferralSettings>> | undefined;
};

function Sharing({ rules, ...props }: SharingProps) {
  const {
    patientId,
    priority,
    pathway,
    scope,
    onScopeChange,
    consent = {},
    onConsentChange,
    isAdmin,
  } = props;
  const { settings, options } = rules ?? {};
  const change = (changes: Partial<HistoryScope>) => onScopeChange({ ...scope, ...changes });
  const agrees = consent.history !== false;
  const preview = usePreview(props);
  const mayNeedApproval =
    !isAdmin &&
    settings !== undefined &&
    priority !== 'emergency' &&
    isWiderPreset(scope.preset, settings.clinicianCeiling);
  const needsApproval = preview.data?.needsApproval ?? mayNeedApproval;
  const { includeSensitive = [], sections = [] } = scope;

  return (
    <Stack gap="lg">
      <div>
        <Text component="h3" fw={600} mb={8}>
          How much history goes with the referral
        </Text>
        <ChoiceChips
          label="How much history"
          size="sm"
          options={SHARING_PRESETS.map(({ key, ...preset }) => ({ ...preset, value: key }))}
          value={scope.preset}
          onChange={preset => onScopeChange(buildHistoryScope(preset, scope))}
        />
        <Text size="sm" c="gray.7" mt={6}>
          {SHARING_PRESETS.find(each => each.key === scope.preset)?.help}
        </Text>
      </div>

      {scope.preset === 'custom' && (
        <div>
          <fieldset className="rf-ticks" aria-label="Sections">
            {options?.sections
              .filter(({ key }) => key !== 'safety_summary' && !PRESET_EXCLUDED_SECTIONS.includes(key))
              .map(({ key, label }) => (
                <Checkbox
                  key={key}
                  label={label}
                  checked={sections.includes(key)}
                  onChange={() => change({ sections: toggleListValue(sections, key) })}
                />
              ))}
          </fieldset>
          <div className="rf-short">
            <DateInput
              label="From (leave empty for all dates)"
              value={scope.window?.from ?? ''}
              onChange={event =>
                change({ window: { to: scope.window?.to ?? null, from: event.target.value || null } })
              }
            />
          </div>
        </div>
      )}

      <ShareBodyMapsCheckbox
        patientId={patientId}
        checked={includesBodyMaps(scope)}
        onChange={bodyMaps => change({ bodyMaps })}
      />

      {options && options.sensitiveCategories.length > 0 && settings?.allowSensitive !== false && (
        <div>
          <Text size="sm" fw={600} mb={6}>
            Sensitive information (left out unless ticked, and only with the patient’s consent)
          </Text>
          <fieldset className="rf-ticks" aria-label="Sensitive information">
            {options.sensitiveCategories.map(({ key, label }) => (
              <Checkbox
                key={key}
                label={label}
                checked={includeSensitive.includes(key)}
                onChange={() => change({ includeSensitive: toggleListValue(includeSensitive, key) })}
              />
            ))}
          </fieldset>
        </div>
      )}

      {pathway !== 'external' && (
        <Checkbox
          label="Keep sharing new results in these sections until the referral closes"
          checked={scope.liveUpdates ?? false}
          disabled={scope.preset === 'minimum'}
          onChange={event => change({ liveUpdates: event.currentTarget.checked })}
        />
      )}
      {isAdmin && settings?.allowOnwardSharing === true && (
        <Checkbox
          label="Let the receiving facility pass these records on to other facilities treating the patient"
          checked={scope.onwardSharing ?? false}
          onChange={event => change({ onwardSharing: event.currentTarget.checked })}
        />
      )}

      <Stack gap="sm">
        <Text component="h3" fw={600}>
          Patient consent
        </Text>
        <Checkbox
          label="The patient agrees to this history being shared with the receiving facility"
          checked={agrees}
          onChange={event => onConsentChange({ ...consent, history: event.currentTarget.checked })}
        />
        {!agrees && (
          <p className="rf-note" data-kind="warn">
            Nothing of the history is shared. The referral letter still goes along.
          </p>
        )}
        {includeSensitive.length > 0 && agrees && (
          <Checkbox
            label="The patient explicitly agrees to share the sensitive information ticked above *"
            styles={{ label: { fontWeight: 600 } }}
            checked={consent.sensitive ?? false}
            onChange={event => onConsentChange({ ...consent, sensitive: event.currentTarget.checked })}
          />
        )}
        <Select
          label="Consent given"
          maw={260}
          allowDeselect={false}
          data={CONSENT_METHODS.options}
          value={consent.method ?? 'verbal'}
          onChange={method =>
            onConsentChange({ ...consent, method: (method ?? 'verbal') as ReferralConsent['method'] })
          }
        />
      </Stack>

      {needsApproval && agrees && (
        <p className="rf-note" data-kind="reason" role="status">
          This shares more than clinicians at your facility can share alone. The referral will wait for an
          Admin to approve it before it is sent.
        </p>
      )}

      {agrees && (
        <div>
          <Text component="h3" fw={600} mb={8}>
            What the receiving facility will see
          </Text>
          {preview.error !== null && !preview.data ? (
            <Text size="sm" c="gray.7" role="status">
              Preview not available (offline?). The scope will still be applied when the referral is sent.
            </Text>
          ) : (
            <Loaded from={preview} skeleton={<Building />} waiting={<Building />}>
              {({ snapshot, withheldCount }) => (
                <SharedHistoryViewer compact snapshot={snapshot} withheldCount={withheldCount} />
              )}
            </Loaded>
          )}
        </div>
      )}
    </Stack>
  );
}

const Building = () => (
  <Text size="sm" c="gray.7" role="status">
    Building preview…
  </Text>
);

const PAUSE = 350;

/** What would be sent, made by the server that will send it. A burst of clicks asks once. */
function usePreview({ patientId, priority, pathway, scope, onPreview }: HistorySharingPanelProps) {
  const asked = JSON.stringify({ historyScope: toHistoryScopePayload(scope), priority, pathway });
  const [settled] = useDebouncedValue(asked, PAUSE);
  const preview = useLoaded({
    choice: [patientId, settled],
    when: patientId !== '' && settled === asked,
    load: signal => referralsService.previewHistory({ patientId, ...JSON.parse(settled) }, signal),
  });
  const { data } = preview;
  const latest = useRef(onPreview);
  useEffect(() => {
    latest.current = onPreview;
  });
  useEffect(() => latest.current?.(data), [data]);
  return preview;
}
