/*
 * Tells people what they agree to and opens both documents, whose addresses come from the
 * settings, through the bridge.
 */
import { Anchor } from '@mantine/core';
import { openExternalLink } from '#core/bridge/bridge';
import { settings } from '#core/config/settings';

/** What a person agrees to by going on. */
export const TermsFooter = () => (
  <p className="auth-footer">
    By clicking on the next button, you agree to Velto{' '}
    <Terms address={settings.termsOfUseUrl}>Terms &amp; Conditions</Terms> and{' '}
    <Terms address={settings.privacyPolicyUrl}>Privacy Policy.</Terms>
  </p>
);

/**
 * A button of type 'button', so a click doesn't submit a form around it.
 */
function Terms({ address, children }: { address: string; children: string }) {
  return (
    <Anchor component="button" type="button" fz="xs" onClick={() => openExternalLink(address)}>
      {children}
    </Anchor>
  );
}
