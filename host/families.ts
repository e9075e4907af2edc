/*
 * Builds the families of channels from the shared services and returns one lookup over them. The
 * families in `atStart` are created at once and merged into one table for requests and one for
 * messages, while those in `later` are asked only for channels that these tables lack. Some
 * families also yield objects that the later ones need, so they are created first.
 */
import { accountChannels } from "./account/channels";
import { agentChannels } from "./agent/channels";
import { applicationChannels } from "./application/channels";
import { assistanceChannels } from "./assistance/channels";
import type { AnyFamily, FindHandler, MessageHandlers, RequestHandlers } from "./channels";
import { handlerIn } from "./channels/firstUse";
import { chatsChannels } from "./chats/channels";
import { fileChangesChannels } from "./fileChanges/channels";
import { filesChannels } from "./files/channels";
import { hooksChannels } from "./hooks/channels";
import { laterFamilies } from "./laterFamilies";
import { modelsChannels } from "./models/channels";
import { createHostModels } from "./models/hostModels";
import { routinesChannels } from "./routines/channels";
import type { Services } from "./services";
import { settingsChannels } from "./settings/channels";
import { sourceControlChannels } from "./sourceControl/channels";
import { turnsChannels } from "./turns/channels";
import { speechChannels } from "./voice/speech/channels";
import { windowsChannels } from "./windows/channels";

/**
 * Vantre's windows call the host over named channels, such as "chat:flush-messages". This returns a function that finds
 * a channel's handler. If a channel had no handler, the compiler would report an error.
 */
export function createHandlers(services: Services): FindHandler {
  const hostModels = createHostModels(services);
  // `folders` isn't a part of the family: it is taken out here and handed to `laterFamilies`, as
  // is `autoCommits` below.
  const { folders, ...files } = filesChannels(services);
  const { autoCommits, ...sourceControl } = sourceControlChannels({ ...services, hostModels });
  const atStart = [
    accountChannels(),
    agentChannels(services),
    applicationChannels(services),
    assistanceChannels({ ...services, hostModels }),
    chatsChannels(services),
    fileChangesChannels(services),
    files,
    hooksChannels(services),
    modelsChannels({ ...services, hostModels }),
    routinesChannels(services),
    settingsChannels(services),
    sourceControl,
    speechChannels(services),
    turnsChannels(services),
    windowsChannels(services),
  ] as const;
  const later = laterFamilies({ ...services, hostModels, folders, autoCommits });

  type Every = (typeof atStart)[number] | NonNullable<(typeof later)[number]["handlers"]>;
  // The result's type also claims the channels of the later families, though the object holds only
  // those of `atStart`. If two families had the same channel, the last would win.
  const join = <Kind extends keyof AnyFamily>(kind: Kind): Intersection<Every[Kind]> =>
    Object.assign({}, ...atStart.map((family) => family[kind]));
  const joined: { requests: RequestHandlers; messages: MessageHandlers } = {
    requests: join("requests"),
    messages: join("messages"),
  };
  // The first later family that takes the channel is asked. If none does, the result is undefined.
  return (kind, channel) =>
    handlerIn(joined, kind, channel) ?? later.find((family) => family.takes(channel))?.find(kind, channel);
}

/** Turns `A | B` into `A & B`. */
type Intersection<T> = (T extends unknown ? (part: T) => void : never) extends (whole: infer All) => void
  ? All
  : never;
