// Inspection of the scalar state of an instance.
#include "basic/maintain/rsvp_bas_smp_inspect.h"

static void ShowFrame(RSVP_INSPECT_OUT_S &out, const RSVP_LOCAL_DATA_S &own)
{
    const RSVP_LOCAL_FRAME_S &frame = own.frame;
    const RSVP_LOCAL_PEERS_S &peers = own.peers;
    const auto envSwitch = static_cast<uint32_t>(static_cast<int8_t>(frame.DbgEnvSwitch));
    RSVP_InspectPair(out, "RsvpPid", own.RsvpPid, "RsvpCid", own.RsvpCid);
    RSVP_InspectPair(out, "RsvpWorkMode", own.RsvpWorkMode, "LocationId", own.LocationId);
    RSVP_InspectPair(out, "hSemAgentCid", peers.hSemAgentCid, "JobFlag", frame.JobFlag);
    RSVP_InspectPair(out, "NbrAddr", frame.dbgContext.nbrAddr, "OpenSwitchId", frame.OpenSwitchId);
    RSVP_InspectPair(out, "TlvRsvpLsciTransNo", own.label.TlvRsvpLsciTransNo, "TlvRsvpIfmiTrans",
                     own.interface.TlvRsvpIfmiTrans);
    RSVP_InspectPair(out, "IfmTotalLen", own.interface.IfmTotalLen, "RsvpFlag", frame.RsvpFlag);
    RSVP_InspectPair(out, "VrId", own.VrId, "LrId", own.LrId);
    RSVP_InspectPair(out, "LscStatWhenRestRsvp", peers.LscStatWhenRestRsvp, "TemStatWhenRestRsvp",
                     peers.TemStatWhenRestRsvp);
    RSVP_InspectPair(out, "DbgEnvSwitch", envSwitch, "SendDiSmooth", own.smooth.SendDiSmooth);
    RSVP_InspectPair(out, "MaxReadPipeNum", own.socket.MaxReadPipeNum, "RsvpPidRole", own.RsvpPidRole);
    RSVP_InspectPair(out, "SndRcvPkts", own.socket.SndRcvPkts, "BatchUpdateVer", own.backup.BatchUpdateVer);
    RSVP_InspectPair(out, "CfgSmoothVer", peers.CfgSmoothVer, "VMplsLsrIdVer", peers.VMplsLsrIdVer);
    RSVP_InspectPair(out, "ComvMplsVer", peers.ComvMplsVer, "VRsvpGlobalCfgVer", peers.VRsvpGlobalCfgVer);
    RSVP_InspectPair(out, "VMplsDsteVer", peers.VMplsDsteVer, "VTeClassMapVer", peers.VTeClassMapVer);
    RSVP_InspectPair(out, "IfmVersion", own.interface.ifmVersion, "FlowReleaseProcCnt", frame.FlowReleaseProcCnt);
    RSVP_InspectPair(out, "PathWlVer", own.path.PathWlVer, "CPUOverload", frame.CPUOverload);
    RSVP_InspectPair(out, "CPUOverloadCtrlFlag", frame.CPUOverloadCtrlFlag, "JobDelayFlag", frame.JobDelayFlag);
}

static void ShowProtocol(RSVP_INSPECT_OUT_S &out, const RSVP_LOCAL_DATA_S &own)
{
    const RSVP_LOCAL_FRAME_S &frame = own.frame;
    const RSVP_LOCAL_BYPASS_S &bypass = own.bypass;
    RSVP_InspectPair(out, "RsvpPerfFlag", frame.RsvpPerfFlag, "EntropyLabelCap", own.resv.EntropyLabelCap);
    RSVP_InspectPair(out, "LsrId", own.LsrId, "Epoch", own.reliable.Epoch);
    RSVP_InspectPair(out, "GlobalMsgId", own.reliable.GlobalMsgId, "CurrRefrIntv", own.intake.CurrRefrIntv);
    RSVP_InspectPair(out, "GlobalBypassSeqNoHigh", bypass.GlobalBypassSeqNoHigh, "GlobalBypassSeqNoLow",
                     bypass.GlobalBypassSeqNoLow);
    RSVP_InspectPair(out, "CapFlag", own.config.CapFlag, "GlobalAutoType", bypass.GlobalAutoType);
    RSVP_InspectPair(out, "RsvpBootSecHigh", own.RsvpBootSecHigh, "RsvpBootSecLow", own.RsvpBootSecLow);
    RSVP_InspectPair(out, "IsCpuOverload", frame.IsCpuOverload, "IsSendDelay", frame.IsSendDelay);
    RSVP_InspectPair(out, "JobSendCnt", frame.JobSendCnt, "LessSendJob", frame.LessSendJob);
    RSVP_InspectPair(out, "IsStartWork", own.IsStartWork, "FrrTimerInterval", bypass.FrrTimerInterval);
    RSVP_InspectPair(out, "BaseTEDBVersion", bypass.BaseTEDBVersion, "TEDBVersion", bypass.TEDBVersion);
    RSVP_InspectPair(out, "TedbNoChgTimes", bypass.TedbNoChgTimes, "WaitUpgrdTimes", bypass.WaitUpgrdTimes);
    RSVP_InspectPair(out, "IsGlobalCspfEnable", own.cspf.IsGlobalCspfEnable, "ProcedVersion", bypass.ProcedVersion);
    RSVP_InspectPair(out, "FrrUpgVersion", bypass.FrrUpgVersion, "SoftStateForceRefreshCnt",
                     own.lsp.SoftStateForceRefreshCnt);
    RSVP_InspectPair(out, "P2mpTeState", own.config.P2mpTeState, "P2mpTeJobFlag", own.config.P2mpTeJobFlag);
    RSVP_InspectPair(out, "BfdOverload", own.bfd.BfdOverload, "GfdReady", own.bfd.GfdReady);
    RSVP_InspectPair(out, "LspThresAlarm", own.maintain.LspThresAlarm, "LspTotalAlarm", own.maintain.LspTotalAlarm);
    RSVP_InspectPair(out, "PafTotalLspNum", own.lsp.PafTotalLspNum, "TotalLspNum", own.lsp.TotalLspNum);
    RSVP_InspectPair(out, "FwdDetourCapability", own.detour.FwdDetourCapability, "DetourEnable",
                     own.detour.DetourEnable);
}

uint32_t RSVP_InspectGetPThis(CMF_RSP **rsp, const RSVP_INSPECT_PARAM_S *param, const void *, RSVP_LOCAL_DATA_S *local)
{
    RSVP_INSPECT_OUT_S out = RSVP_InspectOpen(rsp, param, local);
    RSVP_InspectLine(out, "Struct(Len:0x%x)\n", static_cast<uint32_t>(sizeof(*local)));
    ShowFrame(out, *local);
    ShowProtocol(out, *local);
    if (const TimerId timer = local->lsp.tokenExceedTimer)
        RSVP_InspectPair(out, "IngressTokenExceed", 1, "TokenExceedRemainTimer(ms)",
                         APPTMR_GetRemainTime(local->frame.timerInst, timer));
    return RSVP_InspectClose(out);
}
