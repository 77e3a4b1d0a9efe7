#include "data/table/SequenceUtil.h"

#include "base/Type.h"

// For scripts.
static const Type& type =
    Type::add("SequenceUtil")
        .scripts()
        .method<&SequenceUtil::Check>("Check", 5000)
        .members<&SequenceUtil::GetType, &SequenceUtil::getBodySeq, &SequenceUtil::getBodyPart>();
