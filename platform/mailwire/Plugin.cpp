#include "kernel/Extcore.h"
#include "platform/mailwire/account/MailSolution.h"

using Mailwire::MailSolution;

EXTCORE_REGISTER(MailSolution, "com.zorvan.email.solution");
