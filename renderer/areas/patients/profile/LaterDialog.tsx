import { Dialog } from '#ui/dialogs/Dialog';

/** Stands in for a view that another part of the application will bring. */
export const LaterDialog = ({ what, onClose }: { what: string; onClose: () => void }) => (
  <Dialog title={what} onClose={onClose}>
    {what} is not available yet.
  </Dialog>
);
