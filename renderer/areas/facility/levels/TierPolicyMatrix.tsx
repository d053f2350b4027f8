/*
 * Shows which modules each tier has as a grid of tiers against modules, and lets a global
 * administrator change one cell at a time. A choice in a cell goes through a confirmation, then
 * through the save action, and the service's answer is handed to useWritten. The grid draws that
 * written policy where there is one and the loaded policy otherwise. The same save action locks
 * the cells while it is busy.
 */
import { type TierPolicy, tierPolicyOf } from '#core/access/policyRecords';
import { levelAuthorityService } from '#core/access/policyServices';
import { useBannerAction, useBannerLoad } from '#ui/data/banners';
import { Loaded } from '#ui/data/Loaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PageCard } from '#ui/page/PageCard';
import { PolicyMatrix } from '../shared/PolicyMatrix';
import { useWritten } from '../shared/useWritten';
import { CANONICAL_TIERS, tierPolicyValue } from '../vocabulary';
import type { ConsoleViewProps } from './LevelAuthorityConsole';
import { NO_SCOPE } from './levelRules';

/** Which modules a facility has at each tier, in every country. */
export function TierPolicyMatrix({ scope, setError, setNotice }: ConsoleViewProps) {
  const prompt = usePrompt();
  const loaded = useBannerLoad(setError, { load: levelAuthorityService.getPolicy, every: 45_000 });
  // Both sources go through tierPolicyOf, so the grid reads one shape whether the policy was
  // loaded or came back from a save.
  const [policyNow, written] = useWritten(loaded, tierPolicyOf);
  const save = useBannerAction(
    { setError, setNotice },
    async (tier: number, { featureKey, label }: TierPolicy['features'][number], value: string) => {
      // The answer of the save is a policy itself, so it can be shown without waiting for the next
      // periodic load.
      void written(await levelAuthorityService.setTierPolicy(tier, featureKey, value));
      return `Tier ${tier}: "${label}" is now ${value}.`;
    },
  );
  // Nothing is sent before the question is agreed to; after a "no" the cell keeps its value,
  // because that is read from the policy and not from the choice.
  const change = async (tier: number, feature: TierPolicy['features'][number], value: string) => {
    const agreed = await prompt.confirm({
      title: `Set "${feature.label}" at tier ${tier} to ${value}?`,
      message: 'This applies to every facility at that tier.',
      confirmLabel: 'Set',
    });
    if (agreed) await save.run(tier, feature, value);
  };
  // The note on who may change the policy compares with NO_SCOPE by identity: that very object
  // hides it, while another scope object without countries still shows it.
  return (
    <PageCard title="Policy">
      <div className="la-stack">
        <p className="la-note">
          Default availability per canonical tier (1 community … 7 national referral). I = included, O =
          optional (facility may enable), – = above level (request only). Each country's scheme maps its
          levels onto these tiers. A change that would switch off a module with active records at any facility
          is refused.
        </p>
        {!scope.global && scope !== NO_SCOPE && (
          <p role="note">
            <b>
              The tier policy applies to every country, so only a global Platform Admin can change it. You can
              view it here.
            </b>
          </p>
        )}
        <Loaded from={loaded} failed="The policy could not be loaded.">
          {found => {
            // The written policy goes first, since the loaded one may be older than the last save.
            const policy = policyNow ?? found;
            return (
              <PolicyMatrix
                label="Modules by tier"
                kind="Module"
                columns={policy.tiers.map(tier => ({
                  key: tier,
                  title: `T${tier}`,
                  hint: CANONICAL_TIERS.label(tier),
                }))}
                rows={policy.features.map(feature => ({
                  key: feature.featureKey,
                  name: `${feature.label}${feature.isBuilt ? '' : ' (not built)'}`,
                  // Each module's row is asked once per tier column; the column's key is the tier
                  // number, which the lookup and the save both use.
                  mark: ({ key: tier }: { key: number }) => {
                    const value = tierPolicyValue(policy.valueOf(tier, feature.featureKey));
                    return {
                      label: `${feature.label} at tier ${tier}`,
                      title: value,
                      value,
                      // One at a time: what is chosen beside it meanwhile would be lost.
                      disabled: !scope.global || save.busy,
                      onChange: next => void change(tier, feature, next),
                    };
                  },
                }))}
              />
            );
          }}
        </Loaded>
      </div>
    </PageCard>
  );
}
