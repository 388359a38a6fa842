import { pickText, type Row, rowsOf } from '#web/shared/api/answerReaders.ts';
import type { BusinessId } from '#web/shared/api/businessId.ts';

/** What an agent does on this computer. One that runs with an outside platform does nothing here. */
export type AgentPlace = Readonly<ReturnType<typeof placeOf>>;

/**
 * Whose work, sent from elsewhere, an agent takes on this computer: nobody's (`off`), its owner's or anybody's. In the last two states the
 * service counts on it for anybody's work, but the connector cannot be reached (`awaited`), or was started again and has forgotten it
 * (`interrupted`).
 */
export type Hosting = 'off' | 'owner' | 'anybody' | 'awaited' | 'interrupted';

/** What the connector tells of this computer. */
export interface ThisComputer {
  readonly connectorAvailable: boolean;
  readonly deviceId: string;
  readonly localConnectedIds: ReadonlySet<BusinessId>;
  readonly localRunningIds: ReadonlySet<BusinessId>;
  readonly hostedConnectedIds: ReadonlySet<BusinessId>;
  readonly commercialHostedIds: ReadonlySet<BusinessId>;
}

/** What the service tells of an agent. */
interface PlacedAgent {
  readonly id: BusinessId | '';
  readonly isLocal: boolean;
  readonly hostedDevices: readonly HostedDevice[];
}

/** A computer on which an agent takes work: that of all users, or only what its owner sends from elsewhere. */
export type HostedDevice = ReturnType<typeof readHostedDevices>[number];

export const readHostedDevices = (agent: Row) =>
  rowsOf(agent.hostedDevices).map((row) => ({
    deviceId: pickText(row, 'deviceId'),
    machineName: pickText(row, 'machineName'),
    allowCommercial: row.allowCommercial !== false,
  }));

export function placeOf({ id, isLocal, hostedDevices }: PlacedAgent, computer: ThisComputer) {
  const isIn = (ids: ReadonlySet<string>) => isLocal && ids.has(id);
  const device = isLocal ? deviceIn(hostedDevices, computer.deviceId) : undefined;
  const isHosted = isIn(computer.hostedConnectedIds);
  const hosted = isIn(computer.commercialHostedIds) ? 'anybody' : 'owner';
  return {
    /** Its owner can use it at this computer. */
    isConnected: isIn(computer.localConnectedIds),
    isRunning: isIn(computer.localRunningIds),
    /** The connector takes work for it that comes from elsewhere. */
    isHosted,
    /** The service gives it anybody's work here, whatever the connector knows of that. */
    isCountedOn: device?.allowCommercial === true,
    hosting: isHosted ? hosted : hostingExpectedOf(device, computer),
  };
}

/** What the service still believes of an agent that the connector does not host. */
function hostingExpectedOf(device: HostedDevice | undefined, { connectorAvailable }: ThisComputer): Hosting {
  if (!device?.allowCommercial) return device ? 'owner' : 'off';
  return connectorAvailable ? 'interrupted' : 'awaited';
}

/** This computer, as the service knows it. */
export const deviceIn = (hostedDevices: readonly HostedDevice[], deviceId: string): HostedDevice | undefined =>
  hostedDevices.find((device) => deviceId !== '' && device.deviceId === deviceId);
