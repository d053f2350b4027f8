/*
 * Shows each service that the server calls, with its reachability and the state of its token. The
 * tab loads and normalises the answer, and each card asks connectionRules for words, date, colour
 * class and warning, so the card decides only how they look. Checking again repeats the same load.
 */
import { Button } from '@mantine/core';
import { formatDateTime } from '#core/kit/dates';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import {
  connectionsOf,
  EXPIRY_COLOURS,
  expiryClass,
  expiryText,
  expiryWarning,
  NOT_CONFIGURED,
  reachabilityText,
  type ServiceConnectionStatus,
} from './connectionRules';
import './surveillance-settings.css';

/** Whether a service answers, and how long its token still works. */
export function ServiceConnectionCard({ service }: { service: ServiceConnectionStatus }) {
  // Splits the strong colour from the pale ones: with 12 days left the class is expiring, so the
  // ground is #FFFBEB and the edge #F59E0B. The left border must follow the spread, or borderColor
  // would repaint it.
  const { color, ...ground } = EXPIRY_COLOURS[expiryClass(service.daysLeft)];
  // As letters these colours are too pale to read: they stand at the edge.
  const colours = { ...ground, borderLeft: `4px solid ${color}` };
  const expiry = expiryText(service);
  const warning = expiryWarning(service);
  // An empty token and the words for a missing one mean the same here; both are shown as not
  // configured, in the quiet style.
  const hasToken = service.tokenMasked !== '' && service.tokenMasked !== NOT_CONFIGURED;
  // A data attribute that is false is still written out by React as the text "false", so the quiet
  // marks fall back to undefined, which leaves the attribute away. The reachable mark keeps both
  // values, so that a style can tell them apart.
  return (
    <section className="st-service" aria-label={service.name}>
      <header>
        <div>
          <h3>{service.name}</h3>
          <small>{service.baseUrl}</small>
        </div>
        <b data-reachable={service.reachable}>{reachabilityText(service)}</b>
      </header>
      {service.error && <p className="st-error">{service.error}</p>}
      <div className="st-boxes">
        <div>
          <small>Token</small>
          <code data-quiet={!hasToken || undefined}>{service.tokenMasked || NOT_CONFIGURED}</code>
        </div>
        <div style={expiry.quiet ? undefined : colours}>
          <small>Token Expiry</small>
          <b data-quiet={expiry.quiet || undefined}>{expiry.text}</b>
          {expiry.date && <span>{expiry.date}</span>}
        </div>
      </div>
      {warning && (
        <p className="st-strip" style={colours}>
          {warning}
        </p>
      )}
    </section>
  );
}

/**
 * Stands outside the component, so it stays the same function from one render to the next. The
 * signal lets the request be aborted.
 */
const loadServiceConnections = async (signal: AbortSignal) =>
  connectionsOf(await surveillanceApiClient.getServiceConnections({}, { signal }));

/** The services that the surveillance server needs. */
export function ServiceConnectionsTab() {
  const connections = useLoaded({
    load: loadServiceConnections,
  });
  // The time of the check appears only once there is data. A card is keyed by the service's key,
  // or by its name where the key is empty.
  return (
    <PageCard
      title="Service connections"
      tools={
        <span className="st-checked">
          {connections.data && `Checked ${formatDateTime(connections.data.checkedAt)}`}
          <Button
            variant="default"
            size="xs"
            loading={connections.refreshing}
            onClick={() => void connections.reload()}
          >
            Check again
          </Button>
        </span>
      }
    >
      <Loaded
        from={connections}
        failed="The service connections could not be checked."
        isEmpty={({ services }) => services.length === 0}
        empty="The server calls no other service"
      >
        {({ services }) => (
          <div className="st-services">
            {services.map(service => (
              <ServiceConnectionCard key={service.key || service.name} service={service} />
            ))}
          </div>
        )}
      </Loaded>
    </PageCard>
  );
}
