import { CloseButton, Text } from '@mantine/core';
import { counted } from '#core/display/counts';
import { formatMoney } from '#core/display/money';
import { holdsTyped } from '#core/kit/searchText';
import { LoadFailed } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { RecordSearch } from '#ui/inputs/RecordSearch';
import { pharmacyService } from '../services/pharmacyService';
import { checkEligibility } from './payerChoice';
import {
  type AttachedScheme,
  coverageQuoteOf,
  type PayerScheme,
  payerSchemeOf,
  quoteItemsOf,
  type SaleLine,
  schemeLabel,
} from './saleRules';

interface PayerCoveragePanelProps {
  patientId: string;
  lines: readonly SaleLine[];
  schemes: readonly AttachedScheme[];
  /** In percent; nobody can ask what is covered of a reduced price. */
  discount?: number | string;
  onChange: (schemes: readonly AttachedScheme[]) => void;
}

/** Who pays for a sale beside the patient, and how much of it. */
export function PayerCoveragePanel(props: PayerCoveragePanelProps) {
  const { patientId, lines, schemes, discount, onChange } = props;
  const known = useLoaded({
    remember: 'payer schemes',
    load: async signal => (await pharmacyService.getPayerSchemes(signal)).map(payerSchemeOf),
    changes: ['payer-schemes'],
  });
  const items = quoteItemsOf(lines);
  const schemeIds = schemes.map(({ id }) => id);
  const quote = useLoaded({
    choice: [patientId],
    view: [schemeIds, items],
    when: patientId !== '' && schemeIds.length > 0 && items.length > 0,
    load: async () =>
      coverageQuoteOf(await pharmacyService.getCoverageQuote({ patientId, schemeIds, items })),
  });
  const attach = useAction(
    async (scheme: PayerScheme) => onChange([...schemes, await checkEligibility(patientId, scheme)]),
    { done: false },
  );
  if (!patientId) return null;
  const offered = known.data?.filter(scheme => !schemeIds.includes(scheme.id)) ?? [];
  return (
    <section className="sale-payers" aria-label="Payer coverage">
      <h3>
        Payer coverage <span>{schemes.length === 0 ? 'Self-pay' : counted(schemes.length, 'payer')}</span>
      </h3>
      {schemes.map(scheme => (
        <p key={scheme.id}>
          <span>
            {schemeLabel(scheme)}
            {scheme.copayPercent !== undefined && ` · ${scheme.copayPercent}% copay`}
            {scheme.eligibilityWarning && <em>⚠ {scheme.eligibilityWarning}</em>}
          </span>
          <CloseButton
            size="sm"
            aria-label={`Remove payer ${schemeLabel(scheme)}`}
            onClick={() => onChange(schemes.filter(each => each !== scheme))}
          />
        </p>
      ))}
      <RecordSearch
        key={schemes.length}
        value={null}
        onChange={scheme => scheme && void attach.run(scheme)}
        placeholder="Search payer schemes…"
        what="payer schemes"
        atLeast={1}
        disabled={attach.busy}
        error={known.error && !known.data ? 'The payer schemes could not be loaded.' : undefined}
        search={async text =>
          offered.filter(each => holdsTyped(`${each.name} ${each.payerName}`, text)).slice(0, 6)
        }
        itemKey={scheme => scheme.id}
        itemName={schemeLabel}
      />
      {!quote.waiting && quote.loading && (
        <Text size="sm" c="gray.7" role="status">
          Checking coverage…
        </Text>
      )}
      {!quote.waiting && Boolean(quote.error) && (
        <LoadFailed error={quote.error} what="The coverage could not be checked." onRetry={quote.reload} />
      )}
      {quote.data && !quote.error && (
        <dl data-former={quote.former || undefined}>
          <dt>Covered</dt>
          <dd>{formatMoney(quote.data.covered)}</dd>
          <dt>Patient share{Number(discount) > 0 && ' before the discount'}</dt>
          <dd>{formatMoney(quote.data.patientShare)}</dd>
          {quote.data.exclusions.map(text => (
            <dt key={text} data-note>
              ⚠ {text}
            </dt>
          ))}
          {quote.data.priorAuthRequired.map(text => (
            <dt key={text} data-note>
              🔒 {text}: prior authorization required
            </dt>
          ))}
        </dl>
      )}
    </section>
  );
}
