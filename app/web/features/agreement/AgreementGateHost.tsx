/** Not built yet: asks the user to agree to updated terms. */
export const AgreementGateHost = () => null;
