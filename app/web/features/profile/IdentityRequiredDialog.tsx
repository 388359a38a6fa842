/** Not built yet: asks the user to verify their identity when an operation needs it. */
export const IdentityRequiredDialog = () => null;
