import { executionTypeLabel } from '#web/features/agents/integrations/integrationLabels.ts';
import type { OwnAgent } from '#web/features/agents/ownAgents.ts';
import type { AgentPlace, HostedDevice } from '#web/shared/connector/agentPlace.ts';

/** Where an agent is at work, beside the word for its state. */
export function agentPlaceText({ isLocal, executionType }: OwnAgent, place: AgentPlace, isConnecting: boolean): string {
  if (!isLocal) return `${executionTypeLabel(executionType)} · 云端执行`;
  if (isConnecting) return '连接中';
  if (place.isRunning) return '本机执行中';
  if (place.isConnected) return place.isHosted ? '本机已连接 · App 可控' : '本机已连接';
  return '本机未连接';
}

/** For whom an agent takes work, and where. */
export function agentHostingText({ hostedDevices }: OwnAgent, { hosting }: AgentPlace, thisDeviceId: string): string {
  if (hosting === 'awaited') return '商业托管等待本机连接器恢复';
  if (hosting === 'interrupted') return '商业托管已中断，请重新开启';
  const others = hostedDevices.filter(({ deviceId }) => !thisDeviceId || deviceId !== thisDeviceId);
  const commercialOthers = others.filter(({ allowCommercial }) => allowCommercial);
  if (hosting === 'anybody')
    return `商业托管已开启（${commercialOthers.length > 0 ? `本机及其他 ${commercialOthers.length} 台` : '本机 · App 可控'}）`;
  if (commercialOthers.length > 0) return `其他电脑托管中（${namesOf(commercialOthers)}）`;
  if (hosting === 'owner') return '仅本人 App 远程控制（未开商业接单）';
  return others.length > 0 ? `远程在线（${namesOf(others)}）` : '未开启';
}

export const namesOf = (devices: readonly HostedDevice[]) => devices.map(({ machineName, deviceId }) => machineName || deviceId).join('、');
