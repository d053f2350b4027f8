import { listen } from '#core/events/windowEvents';

// Its form closed when the line went, before the server could say what speaks against the dose.
listen('velto:done-against', async ({ person, action, message }) => {
  const { Toast } = await import('#ui/feedback/Toast');
  const what = [person, action].filter(Boolean).join(', ');
  Toast.warning(
    `${what}. ${message.replace(/\.$/, '')}. If it has not been given yet, hold it and call the doctor.`,
    0,
  );
});
